#pragma once

/// By which Windows and its programs write letters in the person's country, where nothing tells it.
struct CountryLetters {
    const char *texts, *namesInArchives;
};
[[nodiscard]] CountryLetters countryLetters();
