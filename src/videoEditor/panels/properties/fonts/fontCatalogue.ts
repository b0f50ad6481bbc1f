import { containsQuery } from '@/common/texts';
import { EDITOR_DEFAULTS } from '../../../model/defaults';
import { getTextMeasureContext } from '../../../text/measureText';

export const FONT_GROUP_TABS = [
  { key: 'all', label: '全部' },
  { key: 'chinese', label: '中文' },
  { key: 'other', label: '西文' },
] as const;

export type FontGroupKey = (typeof FONT_GROUP_TABS)[number]['key'];

export interface FontCatalogue {
  groups: { key: FontGroupKey; families: string[] }[];
  selectableFamilies: string[];
  notice: string;
}

/** The Chinese families that systems bring along, by the names that their users know. */
const chineseNames = new Map(
  Object.entries({
    'PingFang SC': '苹方',
    'Microsoft YaHei': '微软雅黑',
    'Noto Sans CJK SC': '思源黑体',
    'Noto Serif CJK SC': '思源宋体',
    'Hiragino Sans GB': '冬青黑体',
    DengXian: '等线',
    SimHei: '黑体',
    SimSun: '宋体',
    KaiTi: '楷体',
    FangSong: '仿宋',
    LiSu: '隶书',
    YouYuan: '幼圆',
    'Heiti SC': '黑体-简',
    'Songti SC': '宋体-简',
    'Kaiti SC': '楷体-简',
    'Yuanti SC': '圆体-简',
    STKaiti: '华文楷体',
    STSong: '华文宋体',
    STXingkai: '华文行楷',
    'WenQuanYi Micro Hei': '文泉驿微米黑',
  }),
);

const commonFamilies = [
  ...chineseNames.keys(),
  ...[
    'Helvetica',
    'Verdana',
    'Tahoma',
    'Trebuchet MS',
    'Impact',
    'Georgia',
    'Times New Roman',
    'Courier New',
  ],
  ...['DejaVu Sans', 'DejaVu Serif', 'DejaVu Sans Mono'],
];

export const fontDisplayName = (family: string) => chineseNames.get(family) ?? family;

/** A `font-family` that falls back as the picture does. */
export const cssFontFamily = (family: string, fallback = 'sans-serif') =>
  `${JSON.stringify(family)}, ${fallback}`;

const isChinese = (family: string) =>
  /\p{Script=Han}|\b(SC|TC|HK|GB|CN)\b|(Hei|Song|Kai)(ti)?\b|MingLiU/u.test(fontDisplayName(family));

/** Chinese families first, and among them those that have a Chinese name. The default is always there. */
function buildFontCatalogue(families: readonly string[], notice: string): FontCatalogue {
  const sorted = [...new Set([EDITOR_DEFAULTS.text.fontFamily, ...families])].sort((a, b) =>
    fontDisplayName(a).localeCompare(fontDisplayName(b), 'zh'),
  );
  const groups = [
    { key: 'chinese' as const, families: sorted.filter(isChinese) },
    { key: 'other' as const, families: sorted.filter(family => !isChinese(family)) },
  ].filter(group => group.families.length > 0);
  return { groups, selectableFamilies: groups.flatMap(group => group.families), notice };
}

export function searchFonts(catalogue: FontCatalogue, group: FontGroupKey, search: string): string[] {
  const families =
    catalogue.groups.find(({ key }) => key === group)?.families ?? catalogue.selectableFamilies;
  return families.filter(family => containsQuery([family, fontDisplayName(family)], search));
}

/** A family that is missing measures exactly as whatever stands in for it. */
function isInstalled(family: string): boolean {
  const ctx = getTextMeasureContext();
  function widthIn(fontFamily: string) {
    ctx.font = `72px ${fontFamily}`;
    return ctx.measureText('mmmwwwlli10').width;
  }
  return ['monospace', 'serif'].some(other => widthIn(cssFontFamily(family, other)) !== widthIn(other));
}

let installed: FontCatalogue | undefined;

/** Call it after a click: a browser may have to ask the user. */
export async function loadFontCatalogue(): Promise<FontCatalogue> {
  if (installed) return installed;
  const page = window as { queryLocalFonts?(): Promise<{ family: string }[]> };
  const fonts = await page.queryLocalFonts?.().catch(() => undefined);
  if (!fonts?.length)
    return buildFontCatalogue(commonFamilies.filter(isInstalled), '未能读取本机字体列表，只列出常用字体。');
  const families = fonts.map(({ family }) => family);
  installed = buildFontCatalogue(families, '列出的是本机已安装的字体。');
  return installed;
}
