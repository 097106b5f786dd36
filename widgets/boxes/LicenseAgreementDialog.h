#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

/// An agreement that has to be accepted: ShowModal gives wxID_OK for "I Accept" alone.
class LicenseAgreementDialog : public QuorvaneDialog
{
public:
    enum Kind { Program = 0, Watermarking = 1 };
    explicit LicenseAgreementDialog(Kind kind);
};
