export type SsmlEffect = 'robot' | 'lolita' | 'lowpass' | 'echo' | 'eq' | 'lpfilter' | 'hpfilter';

/** The speak element's attributes, for a whole script. Missing ones have their usual value. */
export interface SsmlParams {
  /** Multipliers from 0.5 to 2. */
  rate?: number;
  pitch?: number;
  /** 0 to 100; 50 is usual. */
  volume?: number;
  effect?: SsmlEffect;
  /** Eight gains for "eq", a frequency for the two filters. */
  effectValue?: string;
}

export const takesEffectValue = (effect: SsmlEffect | undefined): boolean =>
  effect !== undefined && ['eq', 'lpfilter', 'hpfilter'].includes(effect);

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };
const escapeAttribute = (text: string) => text.replace(/[&<>"]/g, character => entities[character] ?? '');

function tag(name: string, attributes: Record<string, string>, content?: string): string {
  const written = Object.entries(attributes).map(([key, value]) => ` ${key}="${escapeAttribute(value)}"`);
  const start = `<${name}${written.join('')}`;
  return content === undefined ? `${start}/>` : `${start}>${content}</${name}>`;
}

export const breakTag = (time: string) => tag('break', { time });
export const subTag = (alias: string, text: string) => tag('sub', { alias }, text);
export const phonemeTag = (alphabet: 'py' | 'cmu', ph: string, text: string) =>
  tag('phoneme', { alphabet, ph }, text);
export const soundEventTag = (src: string) => tag('soundEvent', { src });

export function generateSSML(text: string, { rate, pitch, volume, effect, effectValue }: SsmlParams): string {
  const attributes = {
    ...(rate && rate !== 1 && { rate: String(rate) }),
    ...(pitch && pitch !== 1 && { pitch: String(pitch) }),
    ...(volume !== undefined && volume !== 50 && { volume: String(volume) }),
    ...(effect && { effect }),
    ...(effectValue && takesEffectValue(effect) && { effectValue }),
  };
  return tag('speak', attributes, text);
}

/** The script without the tags, which a service that takes no markup would read out. */
export const withoutMarkup = (script: string): string =>
  script.replace(/<\/?(?:speak|break|sub|phoneme|soundEvent|say-as)\b[^>]*>/g, '');

/** A sign that can't belong to markup would make the service refuse the whole speech. */
const escapeStrays = (text: string) =>
  text.replace(/&(?!(?:\w+|#\d+|#x[\da-f]+);)/gi, '&amp;').replace(/<(?![/a-z!?])/gi, '&lt;');

/**
 * The script as it is sent in SSML mode. One that is a speak element already stays so, and is wrapped anew only
 * when the panel has something to say.
 */
export function scriptToSsml(script: string, params: SsmlParams): string {
  const wrapped = /^\s*<speak(?:\s[^>]*)?>([\s\S]*)<\/speak>\s*$/.exec(script);
  if (!wrapped) return generateSSML(escapeStrays(script), params);
  const isSet = Boolean(params.rate || params.pitch || params.volume !== undefined || params.effect);
  return isSet ? generateSSML(escapeStrays(wrapped[1] ?? ''), params) : escapeStrays(script);
}
