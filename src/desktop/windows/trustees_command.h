#pragma once

struct DeskContext;

/// "Trustees": who may do what with the current document.
void addTrusteesCommand(const DeskContext& desk);
