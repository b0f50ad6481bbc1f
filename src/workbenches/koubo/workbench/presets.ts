/*
 * Offers ready-made script instructions and film frames, built in or saved by the user. Saved ones
 * come from the settings as unknown JSON: their outline is checked on reading, their film
 * parameters and overlay places only when the catalog is built. Choosing a film preset then yields
 * a patch for the production, and nothing here writes to a node itself.
 */
import { isRecord } from '@/common/isRecord';
import { readJsonSetting, settingsKeys } from '@/common/settings';
import type { KouboPatch } from '../model/state';
import type { KouboFinalParams, KouboOverlay, KouboState } from '../records';

/**
 * Matched to a film's overlays by position in the list, as it holds no ids.
 */
type OverlayLayout = Pick<KouboOverlay, 'x' | 'y' | 'width' | 'height' | 'opacity'>[];

interface Preset {
  presetKey: string;
  title: string;
  category?: string;
  tags: readonly string[];
  /**
   * Built-in presets take their index in the list; the user's own all share the largest safe
   * integer and so come after them.
   */
  sort: number;
  source: 'default' | 'user';
}

/** How a text model rewrites the script. */
export interface KouboScriptPreset extends Preset {
  instruction: string;
}

/** A frame, its subtitles, and where pictures lie in it. */
export interface KouboFinalPreset extends Preset {
  finalParams: Partial<KouboFinalParams>;
  overlayLayout: OverlayLayout;
}

export interface KouboPresetCatalog {
  scriptPresets: KouboScriptPreset[];
  finalPresets: KouboFinalPreset[];
}

/** A preset of the user's own, as the settings hold it. */
export interface KouboUserPreset {
  presetKey: string;
  kind: 'script' | 'final';
  title: string;
  createdAt: number;
  instruction?: string;
  /**
   * `isUserPreset` doesn't look into this or the layout, so both stay unknown until they are
   * normalized.
   */
  finalParams?: unknown;
  overlayLayout?: unknown;
}

const builtInScripts = [
  {
    presetKey: 'digital-unboxing',
    title: '数码 · 开箱测评',
    category: '数码',
    tags: ['开箱', '测评'],
    instruction:
      '把下面的内容改写成数码开箱测评口播稿：开头用一句反常识的结论抓住注意力，中间按「外观 → 上手体验 → 谁该买」三段推进，每段一个具体细节，结尾给一句明确的购买建议。口语化，不要书面语，不要小标题。',
  },
  {
    presetKey: 'beauty-recommend',
    title: '美妆 · 种草',
    category: '美妆',
    tags: ['种草'],
    instruction:
      '把下面的内容改写成美妆种草口播稿：开头讲一个真实的使用场景或困扰，中间讲质地、上脸感受、和同类的区别，结尾落到「什么肤质适合、什么时候用」。语气像跟朋友聊天，不要夸张的绝对化用词。',
  },
  {
    presetKey: 'knowledge-explain',
    title: '知识 · 科普',
    category: '知识',
    tags: ['科普'],
    instruction:
      '把下面的内容改写成知识科普口播稿：开头抛一个大多数人会答错的问题，中间用一个日常类比把原理讲清楚，结尾给一句能被记住的总结。避免专业术语，必须出现术语时先解释再使用。',
  },
];

/**
 * The trims are part of the frame, so applying a built-in preset also sets a film's trimming back
 * to 0.
 */
const upright = { outputWidth: 1080, outputHeight: 1920, trimStart: 0, trimEnd: 0 };

const builtInFinals = [
  {
    presetKey: 'vertical-standard',
    title: '竖版口播 · 标准',
    category: '竖版',
    tags: ['1080x1920'],
    finalParams: { ...upright, subtitleStyleId: 'standard' },
  },
  {
    presetKey: 'vertical-bigsub',
    title: '竖版口播 · 大字幕',
    category: '竖版',
    tags: ['1080x1920', '大字幕'],
    finalParams: { ...upright, subtitleStyleId: 'large' },
  },
];

/**
 * The prefix is required too, so a saved entry can't pass under a built-in key such as
 * `vertical-standard`.
 */
const isUserPreset = (value: unknown): value is KouboUserPreset =>
  isRecord(value) &&
  typeof value.presetKey === 'string' &&
  value.presetKey.startsWith('user:') &&
  (value.kind === 'script' || value.kind === 'final') &&
  typeof value.title === 'string' &&
  typeof value.createdAt === 'number';

/**
 * Entries are judged one by one, so a malformed one is left out without costing the others.
 */
export const readKouboUserPresets = (): KouboUserPreset[] =>
  readJsonSetting<unknown[]>(settingsKeys.kouboUserPresets, Array.isArray, []).filter(isUserPreset);

/**
 * Serves as the list of permitted fields as well as their types: a field that isn't named here
 * never gets from the settings into a film.
 */
const finalParamTypes = {
  subtitleStyleId: 'string',
  outputWidth: 'number',
  outputHeight: 'number',
  trimStart: 'number',
  trimEnd: 'number',
  subtitleColor: 'string',
} as const;

/** Reads the parameters that a film can have out of anything that the settings hold. */
export function normalizeFinalParams(value: unknown): Partial<KouboFinalParams> {
  if (!isRecord(value)) return {};
  return Object.fromEntries(
    Object.entries(finalParamTypes).flatMap(([field, type]) => {
      const own = value[field];
      // `Number.isFinite` doesn't convert, so the text "1080" is dropped like NaN or infinity. A
      // dropped field is absent from the result, not undefined, and so can't overwrite the film's
      // own value when spread.
      const isValid = type === 'number' ? Number.isFinite(own) : typeof own === 'string';
      return isValid ? [[field, own]] : [];
    }),
  );
}

export function normalizeOverlayLayout(value: unknown): OverlayLayout {
  if (!Array.isArray(value)) return [];
  return value.flatMap(entry => {
    if (!isRecord(entry)) return [];
    const { x, y, width, height, opacity } = entry;
    // Places must be strings, and an entry that lacks one is dropped whole. A bad opacity costs
    // less: 1.5 or a missing value becomes 1 and the entry stays.
    if (![x, y, width, height].every(place => typeof place === 'string')) return [];
    const isOpacity = typeof opacity === 'number' && opacity >= 0 && opacity <= 1;
    return { x, y, width, height, opacity: isOpacity ? opacity : 1 } as OverlayLayout[number];
  });
}

/** The built-in presets, then the user's own in the order in which they were made. */
export function buildKouboPresetCatalog(userPresets: readonly KouboUserPreset[]): KouboPresetCatalog {
  const builtIn = (sort: number) => ({ sort, source: 'default' }) as const;
  // The raw record stays nested under `preset`, so that each kind takes out only the fields it
  // needs and `kind` and `createdAt` don't reach the catalog.
  const own = (kind: KouboUserPreset['kind']) =>
    userPresets
      .filter(preset => preset.kind === kind)
      .toSorted((a, b) => a.createdAt - b.createdAt)
      .map(({ presetKey, title, ...preset }) => ({
        presetKey,
        title,
        preset,
        tags: [],
        sort: Number.MAX_SAFE_INTEGER,
        source: 'user' as const,
      }));
  return {
    scriptPresets: [
      ...builtInScripts.map((preset, sort) => ({ ...preset, ...builtIn(sort) })),
      ...own('script').map(({ preset, ...entry }) => ({ ...entry, instruction: preset.instruction ?? '' })),
    ],
    finalPresets: [
      ...builtInFinals.map((preset, sort) => ({ ...preset, overlayLayout: [], ...builtIn(sort) })),
      ...own('final').map(({ preset, ...entry }) => ({
        ...entry,
        finalParams: normalizeFinalParams(preset.finalParams),
        overlayLayout: normalizeOverlayLayout(preset.overlayLayout),
      })),
    ],
  };
}

/** The patch that gives a film the preset's frame, and its pictures the preset's places. */
export function applyFinalPreset(
  { presets, params, materials }: Pick<KouboState, 'presets' | 'params' | 'materials'>,
  { presetKey, finalParams, overlayLayout }: KouboFinalPreset,
): KouboPatch {
  // Only fields named by the preset change: `vertical-standard` sets size, trims and subtitle
  // style, but leaves a chosen subtitle colour. With three overlays and a layout of two, the third
  // spreads undefined and keeps its place; an empty layout, as in the built-in presets, moves
  // none.
  return {
    presets: { ...presets, finalPresetKey: presetKey },
    params: { ...params, final: { ...params.final, ...finalParams } },
    materials: {
      ...materials,
      overlays: materials.overlays.map((overlay, index) => ({ ...overlay, ...overlayLayout[index] })),
    },
  };
}
