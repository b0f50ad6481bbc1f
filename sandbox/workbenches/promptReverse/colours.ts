import type { Attachment } from '../../models/textAnswer';

export const bytesOf = ({ url }: Attachment): Buffer =>
  Buffer.from(url.slice(url.indexOf(',') + 1), 'base64');

const hues: [below: number, name: string][] = [
  [15, '红色'],
  [45, '橙色'],
  [70, '黄色'],
  [165, '绿色'],
  [200, '青色'],
  [260, '蓝色'],
  [320, '紫色'],
  [361, '红色'],
];

function nameOf(red: number, green: number, blue: number): string {
  const most = Math.max(red, green, blue);
  const spread = most - Math.min(red, green, blue);
  if (most < 40) return '黑色';
  if (spread < 30) return most > 200 ? '白色' : '灰色';
  const turn =
    most === red
      ? ((green - blue) / spread + 6) % 6
      : most === green
        ? (blue - red) / spread + 2
        : (red - green) / spread + 4;
  return hues.find(([below]) => turn * 60 < below)?.[1] ?? '红色';
}

/** Left, top, right and bottom, in fractions of the picture. */
type Area = readonly [number, number, number, number];

/** The colours of some areas. The pixels count as they were sent: a note on how to turn them is not read. */
export async function coloursOf(picture: Buffer, areas: readonly Area[]): Promise<string[]> {
  const { default: sharp } = await import('sharp');
  const { data, info } = await sharp(picture, { autoOrient: false })
    .removeAlpha()
    .toColourspace('srgb')
    .resize(96, 96, { fit: 'fill' })
    .raw()
    .toBuffer({ resolveWithObject: true });
  return areas.map(([left, top, right, bottom]) => {
    const sums = [0, 0, 0];
    let count = 0;
    for (let y = Math.floor(top * info.height); y < bottom * info.height; y++) {
      for (let x = Math.floor(left * info.width); x < right * info.width; x++) {
        for (const channel of [0, 1, 2]) {
          sums[channel] = (sums[channel] ?? 0) + (data[(y * info.width + x) * info.channels + channel] ?? 0);
        }
        count++;
      }
    }
    const [red = 0, green = 0, blue = 0] = sums.map(sum => sum / Math.max(count, 1));
    return nameOf(red, green, blue);
  });
}

/** The colour in the middle of each cell of a sheet, which are read from left to right and from top to bottom. */
export function cellColours(sheet: Buffer, count: number): Promise<string[]> {
  const columns = count === 1 ? 1 : 2;
  const rows = Math.ceil(count / columns);
  const areas = Array.from({ length: count }, (_, cell): Area => {
    const [column, row] = [cell % columns, Math.floor(cell / columns)];
    const [x, y] = [column / columns, row / rows];
    return [x + 0.35 / columns, y + 0.3 / rows, x + 0.65 / columns, y + 0.6 / rows];
  });
  return coloursOf(sheet, areas);
}
