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

export interface MediaSpec {
  width: number;
  height: number;
  fps: number;
}

/** The size as it is shown: phones store upright videos lying, with a note to turn them. */
export function parseMergeProbe(text: string): MediaSpec {
  const [stream, ...size] = /^.*\bVideo:.*?\b(\d{2,5})x(\d{2,5})\b.*$/m.exec(text) ?? [];
  if (!stream) throw new Error('未找到视频流');
  const [width = 0, height = 0] = size.map(Number);
  const fps = Number(/([\d.]+)\s+fps/i.exec(stream)?.[1]);
  if (!fps) throw new Error('视频流缺少分辨率或帧率');
  return Math.abs((Math.abs(readRotation(text)) % 180) - 90) < 0.5
    ? { width: height, height: width, fps }
    : { width, height, fps };
}
