/** Reads what ffmpeg says about a file when it opens it. */

/** The length of the whole; nothing when the file doesn't tell. */
export function readSeconds(description: string): number | undefined {
  const [, hours, minutes, seconds] = /Duration: (\d+):(\d\d):(\d\d(?:\.\d+)?)/.exec(description) ?? [];
  return seconds ? Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds) : undefined;
}

/** The degrees by which a film is turned before it is shown. */
export function readRotation(description: string): number {
  return Number(/(?:rotate\s*:|rotation of)\s*(-?[\d.]+)/i.exec(description)?.[1] ?? 0);
}

/** A cover in a sound file is none. */
export const hasPicture = (description: string) => /\bVideo:(?!.*\(attached pic\))/.test(description);

const pictureStream = /^.*\bVideo:.*?\b(\d{2,5})x(\d{2,5})\b.*$/m;

/** As it is shown: phones store upright videos lying, with a note to turn them. */
export function readShownSize(description: string): { width: number; height: number } | undefined {
  const [, width, height] = (pictureStream.exec(description) ?? []).map(Number);
  if (!width || !height) return undefined;
  return Math.abs((Math.abs(readRotation(description)) % 180) - 90) < 0.5
    ? { width: height, height: width }
    : { width, height };
}

export interface MediaSpec {
  width: number;
  height: number;
  fps: number;
}

export function parseMergeProbe(description: string): MediaSpec {
  const size = readShownSize(description);
  if (!size) throw new Error('未找到视频流');
  const stream = pictureStream.exec(description)?.[0] ?? '';
  const [average, rate] = ['fps', 'tbr'].map(unit => Number(stream.match(`([\\d.]+) +${unit}`)?.[1]));
  // Phones and screen recorders leave frames out: their average says less than the rate that they keep to.
  const fps = rate && rate <= 60 ? rate : average;
  if (!fps) throw new Error('视频流缺少分辨率或帧率');
  return { ...size, fps };
}
