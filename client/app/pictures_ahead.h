#pragma once

#include "client/core/listening.h"

struct GC_Fight_Result_Rspd;
struct GC_Match_Register_Rspd;
struct GC_Match_Result_Rspd;

// Preloads the pictures of the next screen while the player is looking at the current one: a fight's during the search
// for a rival, the lobby's during the result, and a chest's cards before it opens.
class PicturesAhead {
  public:
    void Start();

  private:
    void SearchBegins(const GC_Match_Register_Rspd& reply);
    void RivalIsFound(const GC_Match_Result_Rspd& reply);
    void FightIsOver(const GC_Fight_Result_Rspd& reply);
    void WindowShows();
    Listening m_listening;
};
