#pragma once

class QVCGFacade;

/// Builds the chains of both tables, with neutral values. False when a node or a link could not be made.
bool BuildGradingGraph(QVCGFacade& graph);
