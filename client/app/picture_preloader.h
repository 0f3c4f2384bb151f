#pragma once

#include "client/core/listening.h"

struct GC_Fight_Result_Rspd;
struct GC_Match_Register_Rspd;
struct GC_Match_Result_Rspd;

// Preloads the pictures of the next screen while the player looks at the current one. For example, loads those of a
// fight during the search for a rival.
class PicturePreloader {
  public:
    void Start();

  private:
    void SearchBegins(const GC_Match_Register_Rspd& reply);
    void RivalIsFound(const GC_Match_Result_Rspd& reply);
    void FightIsOver(const GC_Fight_Result_Rspd& reply);
    void WindowShows();
    Listening m_listening;
};
