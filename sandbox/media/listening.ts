import { type SpeechWish, speechNotes, speechVoices, syllableSeconds, syllablesOf } from './speech';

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
  const pieces: Span[] = [];
  for (let at = 0; at < samples.length; at += step) {
    if (!samples.subarray(at, at + step).some(sample => Math.abs(sample) >= audible)) continue;
    const [start, end] = [at / rate, (at + step) / rate];
    const last = pieces.at(-1);
    if (last && start - last.end < leastSilence) last.end = end;
    else pieces.push({ start, end });
  }
  return pieces;
}

/** A sound is looked at this many times in a syllable, so that a text may begin anywhere. */
const looks = 6;
const lookSeconds = syllableSeconds / looks;
/** Phrases that follow each other may seem to overlap by this. */
const touch = 2 * lookSeconds;
/** Of the sound's energy. A note with less is chance. */
const leastShare = 0.15;

/** How much of a tone is in some samples (Goertzel's algorithm). */
function strengthOf(samples: Int16Array, turn: number): number {
  const factor = 2 * Math.cos(turn);
  let [before, last] = [0, 0];
  for (const sample of samples) [before, last] = [last, sample + factor * last - before];
  return before * before + last * last - factor * before * last;
}

/** The note that a voice of this pitch would be saying at each look; -1 for none. */
function notesIn({ samples, rate }: Sound, pitch: number): Int8Array {
  const turns = speechNotes.map(note => (2 * Math.PI * note * pitch) / rate);
  const half = Math.round((rate * syllableSeconds) / 4);
  return Int8Array.from({ length: samples.length / rate / lookSeconds }, (_, look) => {
    const middle = Math.round(look * lookSeconds * rate);
    const near = samples.subarray(Math.max(0, middle - half), middle + half);
    const strengths = turns.map(turn => strengthOf(near, turn));
    const most = Math.max(...strengths);
    const energy = near.reduce((sum, sample) => sum + sample * sample, 0);
    return most > leastShare * energy * half ? strengths.indexOf(most) : -1;
  });
}

/** Clips are slowed down and sped up, though most aren't. */
const speeds = [1, 0.5, 0.6, 0.7, 0.8, 0.9, 1.1, 1.2, 1.3, 1.4, 1.5, 1.6, 1.7, 1.8, 1.9, 2];

/** What is heard of a text that begins at one moment: the phrases, and how many syllables they have. */
interface Reading {
  phrases: Heard[];
  count: number;
  /** Without those that sounded like another one. */
  sure: number;
}

/** A text's phrases stand between pauses. */
function phrasesOf(wish: SpeechWish) {
  const syllables = syllablesOf(wish).map((syllable, place) => ({ ...syllable, place }));
  const pauses = syllables.filter(({ note }) => note === undefined).map(({ place }) => place);
  return [...pauses, syllables.length].flatMap((end, at) => {
    const first = (pauses[at - 1] ?? -1) + 1;
    const text = syllables.slice(first, end + 1).map(({ character }) => character);
    return first < end ? { first, end, text: text.join('').trim(), said: syllables.slice(first, end) } : [];
  });
}

/** All ways in which something of a text is heard. */
function readingsOf(wish: SpeechWish, voices: readonly Int8Array[], speed: number): Reading[] {
  const length = looks / speed;
  const phrases = phrasesOf(wish).map(({ said, ...phrase }) => ({
    ...phrase,
    said: said.map(({ voice, note, place }) => ({
      note,
      notes: voices[voice],
      look: Math.round((place + 0.5) * length),
    })),
  }));
  const readings: Reading[] = [];
  const last = voices[0]?.length ?? 0;
  for (let start = -Math.ceil((phrases.at(-1)?.end ?? 0) * length); start < last; start++) {
    const heard = phrases.flatMap(phrase => {
      // Music may drown some.
      const most = Math.floor(phrase.said.length / 5);
      let missed = 0;
      const isHeard = phrase.said.every(
        ({ note, notes, look }) => notes?.[start + look] === note || ++missed <= most,
      );
      return isHeard ? { ...phrase, missed } : [];
    });
    if (heard.length === 0) continue;
    readings.push({
      count: heard.reduce((sum, { said }) => sum + said.length, 0),
      sure: heard.reduce((sum, { said, missed }) => sum + said.length - missed, 0),
      phrases: heard.map(({ first, end, text }) => ({
        text,
        start: Math.max(0, start + first * length) * lookSeconds,
        end: (start + end * length) * lookSeconds,
      })),
    });
  }
  return readings;
}

/** So many syllables of one text aren't heard by chance, as fewer are in music. */
const enough = 10;

/** The practice voice pauses at each blank. People don't: a line goes on until a sign ends it. */
function inLines(heard: readonly Heard[]): Heard[] {
  const lines: Heard[] = [];
  for (const { start, end, text } of heard) {
    const line = lines.at(-1);
    const isInWord = /['’-]$/.test(line?.text ?? '');
    if (!line || (!isInWord && /\p{P}$/u.test(line.text))) lines.push({ start, end, text });
    else Object.assign(line, { end, text: line.text + (isInWord ? '' : ' ') + text });
  }
  return lines;
}

/**
 * Finds the words of the practice voices in a sound, also where several speak or music plays. Each syllable has a pitch,
 * by which all texts are looked for that were spoken here.
 */
function recognise(sound: Sound, spoken: readonly SpeechWish[]): Heard[] {
  const voices = speechVoices.map(({ pitch }) => notesIn(sound, pitch));
  const pieces = piecesOf(sound, 0.12);
  const isNear = (one: number, other: number) => Math.abs(one - other) < syllableSeconds / 2;
  const isAlone = ({ start, end }: Span) =>
    pieces.some(piece => isNear(piece.start, start) && isNear(piece.end, end));
  const heard: Heard[] = [];
  const readings = speeds.flatMap(speed => spoken.flatMap(wish => readingsOf(wish, voices, speed)));
  // Of two texts that differ in a word, the one that was said comes first.
  for (const { phrases, count } of readings.sort((one, other) => other.sure - one.sure)) {
    for (const phrase of phrases) {
      // A letter or a number that stands alone would be heard once more in its own end.
      const overlap = phrase.end - phrase.start < 3 * syllableSeconds ? 0 : touch;
      const isFree = heard.every(
        ({ start, end }) => phrase.start > end - overlap || phrase.end < start + overlap,
      );
      if (isFree && (count >= enough || isAlone(phrase))) heard.push(phrase);
    }
  }
  return inLines(heard.sort((one, other) => one.start - other.start));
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
export function listenTo(sound: Sound, spoken: readonly SpeechWish[]): Heard[] {
  const heard = recognise(sound, spoken);
  if (heard.length > 0) return heard;
  return piecesOf(sound, 0.5)
    .flatMap(sentencesIn)
    .map(span => ({ ...span, text: unheard }));
}
