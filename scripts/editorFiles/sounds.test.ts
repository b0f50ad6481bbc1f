/*
 * Turns each made sound into samples, has ffmpeg meter the loudness of all of them in a single
 * run, and fails with a list of those that are too quiet, too loud, close to clipping or abrupt at
 * an end.
 */
import { spawnSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { soundNames, synthesiseSound } from './sounds.ts';

/**
 * A sound must be no longer than a slot, or it runs into the next one, and the last wouldn't fit
 * the row.
 */
const SLOT_SECONDS = 7;
const WAV_HEADER_BYTES = 44;

/** The most LUFS that each reaches. They go through ffmpeg's meter in a row, each in a slot of its own. */
function loudnessOf(sounds: Int16Array[]): number[] {
  const row = new Int16Array(sounds.length * SLOT_SECONDS * 44_100);
  for (const [slot, samples] of sounds.entries()) row.set(samples, slot * SLOT_SECONDS * 44_100);
  const line = '-f s16le -ar 44100 -i - -af ebur128 -f null -';
  const { stderr } = spawnSync('ffmpeg', line.split(' '), { input: row });
  // Pairs each time with the momentary loudness. A reading at 15.2 s falls in slot 2; a slot
  // without readings gives -Infinity, which fails the test.
  const readings = [...String(stderr).matchAll(/t: ([\d.]+) .* M: *(-[\d.]+)/g)];
  return sounds.map((_, slot) =>
    Math.max(
      ...readings.flatMap(([, time, lufs]) =>
        Math.floor(Number(time) / SLOT_SECONDS) === slot ? Number(lufs) : [],
      ),
    ),
  );
}

test('every sound is heard beside speech without drowning it, and neither clips nor clicks at its ends', () => {
  const sounds = soundNames.map(
    name => new Int16Array(new Uint8Array(synthesiseSound(name)).buffer, WAV_HEADER_BYTES),
  );
  const loudness = loudnessOf(sounds);
  const measured = sounds.map((samples, slot) => ({
    name: soundNames[slot],
    lufs: loudness[slot] ?? 0,
    peak: samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0) / 2 ** 15,
    edge: Math.max(Math.abs(samples[0] ?? 0), Math.abs(samples.at(-1) ?? 0)) / 2 ** 15,
  }));
  expect(
    measured.filter(({ lufs, peak, edge }) => lufs < -27 || lufs > -12 || peak > 0.9 || edge > 0.01),
  ).toEqual([]);
}, 60_000);
