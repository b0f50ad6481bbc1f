import type { PromptOption, PromptTables } from './records';

/** The options that ship with the studio. An option's description is also what it adds to a prompt. */

export const builtInFilmFilters: readonly PromptOption[] = [
  { id: '柯达Portra', name: '柯达 Portra', description: '柯达Portra胶片风格，柔和色彩' },
  { id: '富士Velvia', name: '富士 Velvia', description: '富士Velvia胶片风格，鲜艳饱和' },
  { id: '伊尔福HP5', name: '伊尔福 HP5', description: '伊尔福HP5黑白胶片风格' },
  { id: '电影胶片', name: '电影胶片', description: '电影胶片质感，宽动态范围' },
  { id: '宝丽来', name: '宝丽来', description: '宝丽来即时胶片效果' },
  { id: '电影光效', name: '电影光效', description: '电影级光影效果，戏剧性照明' },
  { id: 'HDR效果', name: 'HDR效果', description: 'HDR高动态范围效果' },
  { id: '柔焦效果', name: '柔焦效果', description: '柔焦效果，梦幻氛围' },
  { id: '胶片颗粒', name: '胶片颗粒', description: '细腻胶片颗粒质感' },
  { id: '赛博朋克', name: '赛博朋克', description: '赛博朋克风格，霓虹色调' },
  { id: '复古色调', name: '复古色调', description: '复古色调，怀旧风格' },
];

export const builtInStyles: readonly PromptOption[] = [
  { id: '单色线稿', name: '单色线稿', description: '单色线稿风格，简洁轮廓，单色画风格' },
  { id: '插画卡通', name: '插画卡通', description: '插画风格，卡通渲染，鲜艳色彩' },
  { id: '三维渲染动漫', name: '三维渲染动漫', description: '三维渲染动漫风格，卡通着色' },
  { id: 'Q版卡通', name: 'Q版卡通', description: 'Q版风格，超级变形比例，可爱卡通' },
];

export const builtInViewModes: readonly PromptOption[] = [
  { id: '三视图', name: '三视图组合', description: '正面视图，侧面视图，背面视图，多角度展示' },
  { id: '四视图', name: '四视图组合', description: '正面全身视图、侧面全身视图、背面全身视图、面部特写镜头' },
];

const tableOf = (options: readonly PromptOption[], field: 'name' | 'description') =>
  Object.fromEntries(options.map(option => [option.id, option[field] ?? '']));

/** The tables of built-in options. Custom options and favourites are laid over them. */
export const builtInPromptTables = {
  FILM_FILTER_PROMPTS: tableOf(builtInFilmFilters, 'description'),
  FILM_FILTER_NAMES: tableOf(builtInFilmFilters, 'name'),
  STYLE_PROMPTS: tableOf(builtInStyles, 'description'),
  STYLE_NAMES: tableOf(builtInStyles, 'name'),
  VIEW_MODE_PROMPTS: tableOf(builtInViewModes, 'description'),
  VIEW_MODE_NAMES: tableOf(builtInViewModes, 'name'),
  VIEW_MODES: builtInViewModes,
} satisfies PromptTables;
