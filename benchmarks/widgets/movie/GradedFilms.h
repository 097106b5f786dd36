#pragma once

/// Needs a GL context.
void MeasureGradedFilms();
