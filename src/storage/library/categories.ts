/** The categories that every library has, in the order in which they are shown. An item names its category. */
export const builtInLibraryCategories: readonly string[] = [
  '人物',
  '场景',
  '物品',
  '音频',
  '提示词',
  'Agent',
  '其他',
];

/** Where folders go that have no category, or have lost it. */
export const defaultLibraryCategory = '其他';

export const CUSTOM_CATEGORY_NAME_MAX = 12;
