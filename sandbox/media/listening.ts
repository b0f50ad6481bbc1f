import { isPause, noteOf, speechNotes, speechVoices } from './speech';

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
/** A shorter silence lies between two syllables. */
const pauseSeconds = 0.12;

/** The pieces between silences of at least this length. What is quieter than a share of the loudest counts as silence. */
function piecesOf({ samples, rate }: Sound, leastSilence: number, share = 0): Span[] {
  const step = Math.round(rate * frameSeconds);
  const peaks: number[] = [];
  for (let at = 0; at < samples.length; at += step) {
    let peak = 0;
    for (let sample = at; sample < Math.min(at + step, samples.length); sample++) {
      peak = Math.max(peak, Math.abs(samples[sample] ?? 0));
    }
    peaks.push(peak);
  }
  const threshold = Math.max(audible, share * peaks.reduce((most, peak) => Math.max(most, peak), 0));
  const pieces: Span[] = [];
  for (const [at, peak] of peaks.entries()) {
    if (peak < threshold) continue;
    const [start, end] = [at * frameSeconds, (at + 1) * frameSeconds];
    const last = pieces.at(-1);
    if (last && start - last.end < leastSilence) last.end = end;
    else pieces.push({ start, end });
  }
  return pieces;
}

/** How much of a frequency is in a stretch of the sound (Goertzel's algorithm). */
function strengthOf({ samples, rate }: Sound, { start, end }: Span, frequency: number): number {
  const factor = 2 * Math.cos((2 * Math.PI * frequency) / rate);
  let [before, last] = [0, 0];
  for (let at = Math.round(start * rate); at < Math.round(end * rate); at++) {
    [before, last] = [last, (samples[at] ?? 0) + factor * last - before];
  }
  return before * before + last * last - factor * before * last;
}

/** The notes of a phrase, as one digit for each syllable: once for each voice that may have said it. */
const readingsOf = (sound: Sound, syllables: readonly Span[]): string[] =>
  speechVoices.map(({ pitch }) =>
    syllables
      .map(syllable => {
        const strengths = speechNotes.map(note => strengthOf(sound, syllable, note * pitch));
        return strengths.indexOf(Math.max(...strengths));
      })
      .join(''),
  );

/** Phrases with the mark that ends them. */
const phrasesOf = (text: string) =>
  (text.trim().match(/[^\s\p{P}]+[\s\p{P}]?/gu) ?? []).map(phrase => ({
    text: phrase.trim(),
    notes: [...phrase]
      .filter(character => !isPause(character))
      .map(noteOf)
      .join(''),
  }));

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
 * Finds the words of the practice voice in a sound, cut at the pauses. Each of the voice's syllables has a pitch, by
 * which a phrase is found among the texts that were spoken here, the newest first. Nothing for any other sound.
 */
function recognise(sound: Sound, spoken: readonly string[]): Heard[] | undefined {
  const phrases: Span[][] = [];
  for (const syllable of piecesOf(sound, frameSeconds / 2, 0.25)) {
    const phrase = phrases.at(-1);
    if (phrase && syllable.start - (phrase.at(-1)?.end ?? 0) < pauseSeconds) phrase.push(syllable);
    else phrases.push([syllable]);
  }
  const heard = phrases.map(phrase => readingsOf(sound, phrase));
  let best: { count: number; texts: string[] } = { count: 0, texts: [] };
  for (const text of spoken) {
    const known = phrasesOf(text);
    let next = 0;
    const texts = heard.map(readings => {
      const at = known.findIndex((phrase, place) => place >= next && readings.includes(phrase.notes));
      if (at >= 0) next = at + 1;
      return known[at]?.text ?? '';
    });
    const count = texts.filter(Boolean).length;
    if (count > best.count) best = { count, texts };
  }
  if (best.count < heard.length / 2 || best.count === 0) return undefined;
  const known = phrases.flatMap((syllables, at) => {
    const first = syllables[0];
    const last = syllables.at(-1);
    const text = best.texts[at];
    return first && last && text ? [{ start: first.start, end: last.end, text }] : [];
  });
  return inLines(known);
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

/** The words in a sound. Music over a voice, and any other sound, gets a sentence that says so for each stretch of it. */
export function listenTo(sound: Sound, spoken: readonly string[]): Heard[] {
  return (
    recognise(sound, spoken) ??
    piecesOf(sound, 0.5)
      .flatMap(sentencesIn)
      .map(span => ({ ...span, text: unheard }))
  );
}
