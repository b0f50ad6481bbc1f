import { noteOf, speechNotes, speechVoices, syllableSeconds } from './speech';

/** A stretch of sound, in seconds. */
interface Span {
  start: number;
  end: number;
}

export interface Heard extends Span {
  text: string;
}

interface Sound {
  /** The first channel, 16 bit. */
  samples: Int16Array;
  rate: number;
}

const frameSeconds = 0.01;
const audible = 300;
/** The pieces between silences of at least this length. */
function piecesOf({ samples, rate }: Sound, leastSilence: number): Span[] {
  const step = Math.round(rate * frameSeconds);
  const peaks: number[] = [];
  for (let at = 0; at < samples.length; at += step) {
    let peak = 0;
    for (let sample = at; sample < Math.min(at + step, samples.length); sample++) {
      peak = Math.max(peak, Math.abs(samples[sample] ?? 0));
    }
    peaks.push(peak);
  }
  const pieces: Span[] = [];
  for (const [at, peak] of peaks.entries()) {
    if (peak < audible) continue;
    const [start, end] = [at * frameSeconds, (at + 1) * frameSeconds];
    const last = pieces.at(-1);
    if (last && start - last.end < leastSilence) last.end = end;
    else pieces.push({ start, end });
  }
  return pieces;
}

/** Syllables are looked at this many times, so that a phrase may begin anywhere. */
const stepsPerSyllable = 6;
const stepSeconds = syllableSeconds / stepsPerSyllable;
/** Below it a note counts as chance. Music over a voice takes some of its share. */
const leastShare = 0.15;

/** The share that a tone has in a stretch of sound, from 0 to 1 (Goertzel's algorithm). */
function shareOf(samples: Float32Array, start: number, end: number, turn: number): number {
  const factor = 2 * Math.cos(turn);
  let [before, last, energy] = [0, 0, 1];
  for (let at = start; at < end; at++) {
    const sample = samples[at] ?? 0;
    energy += sample * sample;
    [before, last] = [last, sample + factor * last - before];
  }
  return (before * before + last * last - factor * before * last) / (energy * (end - start) * 0.5);
}

/** At no more than 8000 samples a second, which hold all that the voices say. */
function thinned({ samples, rate }: Sound) {
  const step = Math.max(1, Math.floor(rate / 8000));
  const thin = Float32Array.from({ length: Math.floor(samples.length / step) }, (_, at) => {
    let sum = 0;
    for (let place = at * step; place < (at + 1) * step; place++) sum += samples[place] ?? 0;
    return sum / step;
  });
  return { samples: thin, rate: rate / step };
}

/** The note that each voice seems to say at each step; -1 where it is silent. */
function readNotes(sound: Sound): Int8Array[] {
  const { samples, rate } = thinned(sound);
  const length = Math.ceil(samples.length / rate / stepSeconds);
  const half = Math.round((rate * syllableSeconds) / 4);
  return speechVoices.map(({ pitch }) => {
    const turns = speechNotes.map(note => (2 * Math.PI * note * pitch) / rate);
    return Int8Array.from({ length }, (_, step) => {
      const middle = Math.round(step * stepSeconds * rate);
      const [start, end] = [Math.max(0, middle - half), Math.min(samples.length, middle + half)];
      const shares = turns.map(turn => shareOf(samples, start, end, turn));
      const most = Math.max(...shares);
      return most < leastShare ? -1 : shares.indexOf(most);
    });
  });
}

/** A stretch of a spoken text between two pauses. */
interface Phrase {
  /** With the sign that ends it. */
  text: string;
  /** Its place in the text, which tells when it is said. */
  first: number;
  notes: number[];
}

const phrasesOf = (text: string): Phrase[] =>
  [...text.trim().matchAll(/([^\s\p{P}]+)[\s\p{P}]?/gu)].map(({ 0: phrase, 1: said = '', index }) => ({
    text: phrase.trim(),
    first: [...text.trim().slice(0, index)].length,
    notes: [...said].map(noteOf),
  }));

interface Found {
  phrase: Phrase;
  /** The spoken text that it belongs to. */
  spoken: readonly Phrase[];
  notes: Int8Array;
  /** In steps. */
  start: number;
  end: number;
  /** How many syllables were heard. */
  count: number;
}

const shortPhrase = 4;

/** When the voice would have begun with the text. */
const beginningOf = ({ start, phrase }: Found) => start - phrase.first * stepsPerSyllable;

/** Short phrases are heard everywhere. They count beside others of their text, or where the text has no longer ones. */
function isLikely(candidate: Found, found: readonly Found[]): boolean {
  const { phrase, spoken } = candidate;
  if (phrase.notes.length >= shortPhrase) return true;
  const isBeside = (other: Found) =>
    other.spoken === spoken && Math.abs(beginningOf(other) - beginningOf(candidate)) < stepsPerSyllable;
  const isAlone = phrase.notes.length > 1 || found.length === 0;
  return found.some(isBeside) || (isAlone && spoken.every(({ notes }) => notes.length < shortPhrase));
}

/** Looks whether a voice says the phrase from this step on. Up to a fifth of it may be drowned. */
function findAt(
  notes: Int8Array,
  start: number,
  phrase: Phrase,
  spoken: readonly Phrase[],
): Found | undefined {
  const { length } = phrase.notes;
  const noteAt = (syllable: number) => notes[start + Math.round((syllable + 0.5) * stepsPerSyllable)] ?? -1;
  let missing = Math.floor(length / 5);
  for (const [syllable, note] of phrase.notes.entries()) {
    if (noteAt(syllable) !== note && missing-- === 0) return undefined;
  }
  // A few notes may sound like part of another phrase: silence has to be around them.
  if (length <= shortPhrase && (noteAt(-1) >= 0 || noteAt(length) >= 0)) return undefined;
  const count = phrase.notes.filter((note, syllable) => noteAt(syllable) === note).length;
  return { phrase, spoken, notes, start, end: start + length * stepsPerSyllable, count };
}

/** People don't pause at each blank, as the practice voice does: a line goes on until a sign ends it. */
function inLines(found: readonly Found[]): Heard[] {
  const lines: (Heard & Pick<Found, 'spoken'>)[] = [];
  for (const { start, end, phrase, spoken } of found) {
    const { text } = phrase;
    const line = lines.at(-1);
    const isInWord = /['’-]$/.test(line?.text ?? '');
    const span = { start: Math.max(0, start * stepSeconds), end: end * stepSeconds };
    if (line?.spoken !== spoken || (!isInWord && /\p{P}$/u.test(line.text)))
      lines.push({ ...span, text, spoken });
    else Object.assign(line, { end: span.end, text: line.text + (isInWord ? '' : ' ') + text });
  }
  return lines.map(({ start, end, text }) => ({ start, end, text }));
}

/**
 * Finds the words of the practice voices in a sound, also where several speak or music plays. Each syllable has a pitch,
 * by which the phrases of all texts are found that were spoken here; those of the newest text first. Nothing for any other
 * sound.
 */
function recognise(sound: Sound, texts: readonly string[]): Heard[] | undefined {
  const voices = readNotes(sound);
  const candidates: Found[] = [];
  for (const text of new Set(texts)) {
    const spoken = phrasesOf(text);
    for (const phrase of spoken) {
      for (const notes of voices) {
        for (let step = -1; step < notes.length; step++) {
          const found = findAt(notes, step, phrase, spoken);
          if (found) candidates.push(found);
        }
      }
    }
  }
  const found: Found[] = [];
  for (const candidate of candidates.sort((one, other) => other.count - one.count)) {
    const { start, end } = candidate;
    const isFree = !found.some(other => start < other.end - 2 && end > other.start + 2);
    if (isFree && isLikely(candidate, found)) found.push(candidate);
  }
  const lengthOf = (spans: readonly Span[]) => spans.reduce((sum, { start, end }) => sum + end - start, 0);
  // Music may hold a word or two by chance.
  const isSpeech =
    found.some(({ phrase }) => phrase.notes.length >= shortPhrase) ||
    lengthOf(found) * stepSeconds > lengthOf(piecesOf(sound, 0.5)) / 2;
  return isSpeech ? inLines(found.sort((one, other) => one.start - other.start)) : undefined;
}

/** Tells the user that the real service would hear the words of any voice. */
const unheard = '这里是练习服务，只听得清在这里合成的人声；换成正式服务，会写出这段声音的原话。';
const captionSeconds = 5;

/** Cuts a stretch of sound into pieces as long as a spoken sentence. */
function sentencesIn({ start, end }: Span): Span[] {
  const count = Math.ceil((end - start) / captionSeconds);
  const length = (end - start) / count;
  return Array.from({ length: count }, (_, at) => ({
    start: start + at * length,
    end: start + (at + 1) * length,
  }));
}

/** The words in a sound. Any other sound gets a sentence that says so for each stretch of it. */
export function listenTo(sound: Sound, spoken: readonly string[]): Heard[] {
  return (
    recognise(sound, spoken) ??
    piecesOf(sound, 0.5)
      .flatMap(sentencesIn)
      .map(span => ({ ...span, text: unheard }))
  );
}
