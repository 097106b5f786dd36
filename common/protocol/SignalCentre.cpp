#include "common/protocol/SignalCentre.h"

SignalCentre& SignalCentre::GetInstance()
{
    static SignalCentre& centre = *new SignalCentre; // never destroyed: receivers may end later
    return centre;
}
