export function toPcm16(samples: Float32Array): Int16Array<ArrayBuffer> {
  // Not `Int16Array.from`, which first copies its input into a list: an hour of speech is 58 million samples.
  const pcm = new Int16Array(samples.length);
  for (let at = 0; at < samples.length; at++) {
    const sample = Math.min(Math.max(samples[at] ?? 0, -1), 1);
    pcm[at] = sample * (sample < 0 ? 32768 : 32767);
  }
  return pcm;
}

/** A mono WAV file of these runs of samples. */
export function wavFile(pieces: Int16Array<ArrayBuffer>[], rate: number): Blob {
  const dataBytes = pieces.reduce((sum, piece) => sum + piece.byteLength, 0);
  const u16 = (...values: number[]) => new Uint16Array(values);
  const u32 = (...values: number[]) => new Uint32Array(values);
  const format = [u16(1, 1), u32(rate, rate * 2), u16(2, 16)];
  const header = ['RIFF', u32(36 + dataBytes), 'WAVE', 'fmt ', u32(16), ...format, 'data', u32(dataBytes)];
  return new Blob([...header, ...pieces], { type: 'audio/wav' });
}
