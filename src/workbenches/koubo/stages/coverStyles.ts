/** Looks of a cover, the usual one first. The fragment goes into the prompt. */
export const coverStyles = [
  {
    id: 'clean',
    name: '简洁明快',
    promptFragment: '画面简洁明快，主体突出，浅色背景，柔和的自然光。',
  },
  {
    id: 'magazine',
    name: '杂志质感',
    promptFragment: '杂志封面质感，构图讲究，低饱和配色，细腻的光影层次。',
  },
  {
    id: 'bold',
    name: '撞色醒目',
    promptFragment: '大面积高饱和撞色，几何色块背景，主体轮廓清晰，视觉冲击强。',
  },
  {
    id: 'cinematic',
    name: '电影氛围',
    promptFragment: '电影剧照般的氛围，浅景深，侧逆光，冷暖对比的色调。',
  },
  {
    id: 'illustration',
    name: '扁平插画',
    promptFragment: '扁平风格插画，线条干净，配色活泼，元素精简。',
  },
  {
    id: 'tech',
    name: '科技蓝调',
    promptFragment: '深蓝色科技感背景，细微的光线与网格元素，主体带冷色轮廓光。',
  },
] as const;

export const coverStyleOf = (id: string) => coverStyles.find(style => style.id === id) ?? coverStyles[0];
