#pragma once

class Providers;

void installDocFiles(Providers& providers);
