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
