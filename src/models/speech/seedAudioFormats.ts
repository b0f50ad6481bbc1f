/** The formats in which seed-audio can answer, with their media types. */
export const seedAudioFormats = { mp3: 'audio/mpeg', wav: 'audio/wav', ogg_opus: 'audio/ogg' } as const;

export type SeedAudioFormat = keyof typeof seedAudioFormats;

/** Without a voice the model makes one up from the text, or from the references. */
export const seedAudioDefaults = { voiceId: '', format: 'mp3', sampleRate: 24_000 } as const;

export function normalizeSeedAudioFormat(value: unknown): SeedAudioFormat {
  const isFormat = typeof value === 'string' && Object.hasOwn(seedAudioFormats, value);
  return isFormat ? (value as SeedAudioFormat) : seedAudioDefaults.format;
}
