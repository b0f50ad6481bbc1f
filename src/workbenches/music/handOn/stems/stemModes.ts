/** The names of tracks, by those of their files. */
const trackNames: Record<string, string> = {
  vocals: '人声',
  vocal: '人声',
  backing_vocals: '和声',
  accompaniment: '伴奏',
  instrumental: '伴奏',
  drums: '鼓',
  percussion: '打击乐',
  bass: '贝斯',
  guitar: '吉他',
  piano: '钢琴',
  keys: '键盘',
  strings: '弦乐',
  brass: '铜管',
  woodwinds: '木管',
  synth: '合成器',
  other: '其他',
};

/** The track's name; a file that isn't known keeps its own, without the extension. */
export function trackName(fileName: string): string {
  const bare = fileName.replace(/\.\w+$/, '');
  const key = bare.toLowerCase().replace(/[\s-]+/g, '_');
  return Object.hasOwn(trackNames, key) ? (trackNames[key] ?? bare) : bare;
}

const modes: Record<string, readonly string[]> = {
  5: ['vocals', 'drums', 'bass', 'guitar', 'other'],
  12: [
    ...['vocals', 'backing_vocals', 'drums', 'percussion', 'bass', 'guitar', 'piano', 'strings'],
    ...['brass', 'woodwinds', 'synth', 'other'],
  ],
};

/** The tracks that a split will bring, as far as one can tell. */
export const expectedTracks = (mode: string): readonly string[] => (modes[mode] ?? []).map(trackName);
