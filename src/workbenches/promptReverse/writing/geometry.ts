import type { SourceGeometry } from '../records';

const knownRatios = ['21:9', '16:9', '3:2', '4:3', '5:4', '1:1', '4:5', '3:4', '2:3', '9:16', '9:21'];

/** The tolerance for a usual ratio, since codecs round sizes. */
const tolerance = 0.03;

function ratioLabel(width: number, height: number): string {
  const ratio = width / height;
  const known = knownRatios.map(label => {
    const [across = 1, down = 1] = label.split(':').map(Number);
    return { label, distance: Math.abs(Math.log((ratio * down) / across)) };
  });
  const nearest = known.reduce((best, one) => (one.distance < best.distance ? one : best));
  if (nearest.distance <= tolerance) return nearest.label;
  return ratio > 1 ? `${Number(ratio.toFixed(2))}:1` : `1:${Number((1 / ratio).toFixed(2))}`;
}

/** The size and ratio of a picture or film, as requests and prompts name them. */
export const sourceGeometry = (width: number, height: number): SourceGeometry => ({
  width,
  height,
  aspect_ratio: ratioLabel(width, height),
  orientation: width === height ? '方形' : width > height ? '横向' : '竖向',
});
