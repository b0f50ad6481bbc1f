/** The pixel sizes of one preset, by ratio. */
type SizeTable = Record<string, string>;

const ratios = ['1:1', '4:3', '3:4', '16:9', '9:16', '3:2', '2:3', '21:9'];
const table = (sizes: string): SizeTable =>
  Object.fromEntries(sizes.split(' ').map((size, index) => [ratios[index], size]));

const oneK = table('1024x1024 1152x864 864x1152 1424x800 800x1424 1248x832 832x1248 1568x672');
const twoKPro = table('2048x2048 2368x1776 1776x2368 2816x1584 1584x2816 2496x1664 1664x2496 3136x1344');
const twoK = table('2048x2048 2304x1728 1728x2304 2848x1600 1600x2848 2496x1664 1664x2496 3136x1344');
const threeK = table('3072x3072 3456x2592 2592x3456 4096x2304 2304x4096 3744x2496 2496x3744 4704x2016');
const fourK = table('4096x4096 4704x3520 3520x4704 5504x3040 3040x5504 4992x3328 3328x4992 6240x2656');

/** Every model has 2K, which stands in for what it lacks. */
interface Presets {
  '2K': SizeTable;
  [preset: string]: SizeTable;
}

const pro: Presets = { '1K': oneK, '2K': twoKPro };
const standard: Presets = { '2K': twoK, '4K': fourK };

/** The sizes of models by upstream id; all other models have the standard sizes. */
export const seedreamSizeTables: Record<string, Presets> = {
  'dola-seedream-5-0-pro-260628': pro,
  'doubao-seedream-5.0-pro[o]': pro,
  'seedream-5-0-260128': { ...standard, '3K': threeK },
  'seedream-4-5-251128': standard,
};

/** The pixels of a preset and a ratio, as "2304x1728". */
export function seedreamSizeFor(model: string, imageSize = '', aspectRatio = ''): string {
  const presets = seedreamSizeTables[model] ?? standard;
  const sizes = presets[imageSize.trim().toUpperCase()] ?? presets['2K'];
  return sizes[aspectRatio.trim()] ?? (sizes['1:1'] as string);
}
