/*
 * Turns the name of a built-in sound into a WAV that is computed, not recorded. A recipe combines
 * tones and noise with level curves, and helpers such as `melody` and `at` lay the pieces out in
 * time. Tones and noise keep state from sample to sample, so recipes are functions that build
 * fresh signals for each render. The length comes from `builtInSounds`, and `renderWav` sets the
 * final loudness, so within a recipe only the balance between parts counts.
 */
import { builtInSounds } from '../../src/workbenches/cut/services/soundLibrary.ts';
import { at, fall, glide, hold, mix, noise, renderWav, type Signal, shape, swell, tone } from './synth.ts';

type SoundName = keyof typeof builtInSounds;

const bell = (pitch: number, ring: number) =>
  mix(shape(tone(pitch), fall(ring)), shape(shape(tone(pitch * 2.76), fall(ring / 3)), 0.3));

const tick = (pitch: number, ring = 0.008) => shape(noise(pitch, 0.4), fall(ring));

const thump = (ring: number) => shape(tone(glide(110, 42, 0.12), 1.5), fall(ring));

/** A wave at the shore: it rolls in low, breaks within a second, and runs out in a long hiss. */
function breaker(seconds: number): Signal {
  // The root hurries the first half of the swell: its top comes after a quarter of `seconds`, so
  // at 0.95 s of 3.8. It keeps no state, so the roar may ask it twice per sample.
  const crest: Signal = time => swell(seconds)(seconds * (time / seconds) ** 0.5);
  const roar = noise(time => 180 + 700 * crest(time), 1.3);
  const foam = shape(noise(glide(2000, 4500, seconds), 1.2), time => 0.3 * swell(seconds)(time));
  return mix(shape(roar, crest), foam);
}

const every = (step: number, count: number) => Array.from({ length: count }, (_, index) => index * step);

/**
 * A note isn't cut off when the next one starts: they overlap unless `play` gives it a level that
 * ends in time, as `hold` does.
 */
function melody(pitches: number[], step: number, play: (pitch: number, index: number) => Signal): Signal {
  return at(every(step, pitches.length), index => play(pitches[index] ?? 0, index));
}

const recipes: Record<SoundName, () => Signal> = {
  whoosh: () =>
    shape(
      noise(time => 250 + 1800 * swell(0.9)(time), 0.6),
      swell(0.9),
    ),
  swipe: () => shape(noise(glide(900, 5000, 0.35), 0.5), swell(0.35)),
  // `swell(5)` reaches its top at 2.5 s, just as both glides arrive, so loudness and pitch climb
  // together.
  riser: () =>
    shape(mix(noise(glide(300, 5000, 2.5), 0.4), shape(tone(glide(110, 880, 2.5)), 0.2)), swell(5)),
  impact: () => mix(thump(0.35), shape(shape(noise(glide(1200, 90, 0.5)), fall(0.3)), 3)),
  ding: () => bell(1568, 0.25),
  pop: () => shape(tone(glide(300, 1300, 0.06)), fall(0.03)),
  click: () => melody([3200, 4200], 0.08, pitch => tick(pitch, 0.004)),
  success: () => melody([523, 659, 784, 1047], 0.09, pitch => bell(pitch, 0.18)),
  error: () => melody([196, 147], 0.25, pitch => shape(tone(pitch, 4), hold(0.2))),
  message: () => melody([880, 1319], 0.12, pitch => bell(pitch, 0.12)),
  coin: () =>
    melody([1047, 1568], 0.07, (pitch, index) => shape(tone(pitch, 4), index ? fall(0.1) : hold(0.07))),
  sparkle: () =>
    melody([1568, 2093, 2637, 2349, 3136, 3520, 2637, 4186, 3520, 4699], 0.07, pitch => bell(pitch, 0.2)),
  shutter: () => melody([2600, 1700], 0.11, pitch => mix(tick(pitch, 0.016), tick(500, 0.02))),
  // The remainder varies the keys between 1800 and 3100 Hz, alike at every build: index 4 gives
  // 1800 + 1480 % 1300 = 1980.
  typing: () =>
    at([0, 0.13, 0.22, 0.38, 0.47, 0.72, 0.81, 0.95, 1.04, 1.17, 1.45, 1.54, 1.68, 1.82], index =>
      mix(tick(1800 + ((index * 370) % 1300)), tick(420, 0.015)),
    ),
  clock: () => at(every(0.5, 8), index => tick(index % 2 ? 1500 : 2200, 0.01)),
  doorbell: () => melody([659, 523], 0.5, pitch => bell(pitch, 0.35)),
  heartbeat: () => at(every(0.8, 4), () => at([0, 0.24], beat => shape(thump(0.06), beat ? 0.7 : 1))),
  countdown: () =>
    melody([784, 784, 784, 1568], 1, (pitch, index) => shape(tone(pitch), hold(index < 3 ? 0.15 : 0.7))),
  bleep: () => tone(1000),
  boing: () =>
    shape(
      tone(time => glide(170, 420, 0.5)(time) * (1 + 0.25 * Math.sin(time * 110)), 1.5),
      fall(0.17),
    ),
  laser: () => shape(tone(glide(2600, 140, 0.35), 2), fall(0.1)),
  glitch: () =>
    melody([1900, 130, 3100, 620, 90, 2400, 310, 4100, 180, 1200], 0.08, (pitch, index) =>
      shape(mix(tone(pitch, 8), shape(noise(3000), index % 3)), hold(index % 2 ? 0.07 : 0.035)),
    ),
  wind: () =>
    shape(
      noise(time => 480 + 160 * Math.sin(time * 1.7) + 70 * Math.sin(time * 4.3), 0.25),
      swell(5),
    ),
  // The second wave starts while the first, 3.8 s long, still hisses, so they overlap for 1.6 s.
  waves: () => at([0, 2.2], index => shape(breaker(3.8), index ? 1 : 0.75)),
};

export const soundNames = Object.keys(recipes) as SoundName[];

export const synthesiseSound = (name: SoundName) => renderWav(recipes[name](), builtInSounds[name].duration);
