/** The settings of the marketplace's operators. */

export const marketConfig = {
  auction_duration_value: 15,
  auction_duration_unit: 'day',
  auction_decision_window_value: 24,
  auction_decision_window_unit: 'hour',
  bid_withdraw_window_value: 24,
  bid_withdraw_window_unit: 'hour',
  platform_fee_rate: 0.2,
  topic_max_per_template: 5,
  topic_max_name_len: 12,
};

const hourMs = 3_600_000;
export const auctionMs = 15 * 24 * hourMs;
export const decisionMs = 24 * hourMs;
export const withdrawMs = 24 * hourMs;
export const freezeDays = 7;
export const authorShare = 0.05;
/** A work that was bought out may be resold for at most this many hundredths of its price. */
export const resaleCapPercent = 110;

const tree: Record<string, string[]> = {
  人物: ['肖像', '群像', '服饰'],
  场景: ['自然', '城市', '室内'],
  商品: ['食品', '电子', '美妆'],
  动画: ['二次元', '黏土', '水墨'],
  声音: ['旁白', '音乐'],
};

export const categories = Object.entries(tree).flatMap(([name, children], at) => {
  const id = (at + 1) * 100;
  return [
    { id, name, parent_id: null },
    ...children.map((child, place) => ({ id: id + place + 1, name: child, parent_id: id })),
  ];
});

/** A category and all below it. */
export const categoriesWithin = (id: number) =>
  categories.filter(category => category.id === id || category.parent_id === id).map(category => category.id);

export const promptTypes = [
  { slug: 'style', name: '风格' },
  { slug: 'function', name: '功能' },
  { slug: 'filter', name: '滤镜' },
  { slug: 'composition', name: '构图' },
  { slug: 'camera', name: '运镜' },
  { slug: 'library', name: '词库' },
].map((type, at) => ({ id: at + 1, ...type, sort: at + 1 }));

export const presetTopics = ['电影感', '国风', '产品图', '人像', '夜景', '复古', '极简', '治愈'];
/** Names that were taken down; a text may go on using them, without a topic. */
const bannedTopics = ['违规话题'];

const nameKey = (name: string) => name.trim().normalize('NFKC').toLowerCase();

/** The topics of a text, once each, and those of them that the platform doesn't take. */
export function topicsOf(text: string) {
  const found = new Map<string, string>();
  for (const [, name = ''] of text.matchAll(/(?<![\p{L}\p{N}_])#([\p{L}\p{N}_]{1,12})/gu)) {
    if (!found.has(nameKey(name))) found.set(nameKey(name), name);
  }
  const names = [...found.values()].slice(0, marketConfig.topic_max_per_template);
  return {
    topics: names.filter(name => !bannedTopics.includes(name)),
    rejected: names.filter(name => bannedTopics.includes(name)),
  };
}

/** A topic's id, the same in every list. */
export function topicId(name: string): number {
  const preset = presetTopics.findIndex(topic => nameKey(topic) === nameKey(name));
  if (preset >= 0) return preset + 1;
  let sum = 0;
  for (const character of nameKey(name)) sum = (sum * 31 + (character.codePointAt(0) ?? 0)) % 1_000_003;
  return 1000 + sum;
}

export const topicTag = (name: string) => ({
  id: topicId(name),
  name,
  status: topicId(name) < 1000 ? 'preset' : 'normal',
  is_active: true,
});
