import { formatFen, modeLabels } from '../../formats';
import type { ListingKind, PlazaTemplateItem } from '../../records';

export const LOCKED_PROMPT_LABEL = '提示词购买后可查看';

export const rankLabels: Record<string, string> = {
  featured: '首推',
  recommended: '推荐',
  use: '调用量',
  fav: '收藏量',
  view: '点击量',
  latest: '其他 · 最新',
};

export const promptTypeLabels: Record<string, string> = {
  style: '风格',
  function: '功能',
  filter: '滤镜',
  composition: '构图',
  camera: '运镜',
  library: '词库',
};

interface Viewer {
  /** Has bought it. */
  entitled?: boolean;
  /** Has made it. */
  selfPreview?: boolean;
}

export const isPromptLocked = (kind: ListingKind, { entitled, selfPreview }: Viewer = {}): boolean =>
  kind !== 'free' && !entitled && !selfPreview;

export const promptTextOrLock = (text: string | undefined, kind: ListingKind, viewer?: Viewer): string =>
  isPromptLocked(kind, viewer) ? LOCKED_PROMPT_LABEL : (text ?? '');

type Credits = Pick<PlazaTemplateItem, 'listing_kind' | 'author_display_name' | 'seller_display_name'>;

export function bylineOf({
  listing_kind: kind,
  author_display_name: author = '匿名',
  seller_display_name: seller,
}: Credits): string {
  return `原创 ${author}${kind !== 'free' && seller && seller !== author ? ` · 卖家 ${seller}` : ''}`;
}

const outcomeKinds = ['image', 'video', 'audio'] as const;

export const countOutcomes = (counts: PlazaTemplateItem['outcome_counts']): number =>
  outcomeKinds.reduce((sum, kind) => sum + (counts?.[kind] ?? 0), 0);

export function summarizeOutcomes(counts: PlazaTemplateItem['outcome_counts']): string {
  if (!counts) return '';
  const made = outcomeKinds.filter(kind => (counts[kind] ?? 0) > 0);
  const [only, another] = made;
  if (!only) return '0 个成果';
  if (!another) return `${counts[only]} 个${modeLabels[only]}成果`;
  return [`${countOutcomes(counts)} 个成果`, ...made.map(kind => `${counts[kind]} ${modeLabels[kind]}`)].join(
    ' · ',
  );
}

export function priceTextOf({
  listing_kind: kind,
  price,
}: Pick<PlazaTemplateItem, 'listing_kind' | 'price'>) {
  if (kind === 'auction') return '竞价中';
  return kind === 'fixed' ? formatFen(price ?? 0) : '免费';
}

/** A favourite that was set or taken back in this view counts at once. */
export function favoriteCount({ stats, is_favorited }: PlazaTemplateItem, isFavorited: boolean): number {
  return Math.max(0, (stats?.fav_count ?? 0) + Number(isFavorited) - Number(Boolean(is_favorited)));
}
