import { Eye, Flame, Star } from 'lucide-react';
import type { PlazaStyleItem } from '../../requests/styles';
import styles from '../cards/cards.module.css';
import { PlazaCard } from '../cards/PlazaCard';
import { blurAfterPointerClick } from '../media/blurAfterPointerClick';
import { initialCoverRatio } from '../media/coverRatio';

interface StyleCardProps {
  item: PlazaStyleItem;
  onUse(item: PlazaStyleItem): void;
  onToggleFavorite(item: PlazaStyleItem): void;
  onOpenDetail(item: PlazaStyleItem): void;
}

/** A film is shown by itself: its still may be of any size. */
const coverOf = ({ media_type: mode, media_url: url, cover_url: cover }: PlazaStyleItem) => ({
  mode,
  cover_url: mode === 'video' ? url : cover || url,
  poster_url: mode === 'video' ? cover : undefined,
});

export const heightOfStyleCard = (item: PlazaStyleItem, width: number, line: number): number =>
  width / initialCoverRatio(coverOf(item)) + 2 * line + 20;

const formatHot = (hot: number) => (hot >= 10_000 ? `${(hot / 10_000).toFixed(1)}w` : String(hot));

export function StyleCard({ item, onUse, onToggleFavorite, onOpenDetail }: StyleCardProps) {
  const { id, name, media_type: mode, favorited, author_name: author = '官方', hot } = item;
  const favoriteLabel = favorited ? '取消收藏' : '收藏';
  return (
    <PlazaCard
      cover={coverOf(item)}
      title={name}
      openLabel={`使用风格：${name}`}
      openTitle="点击卡片即可添加到画布"
      onOpen={() => onUse(item)}
      interactive
      data={{ 'data-style-id': String(id), 'data-mode': mode }}
      chips={
        <>
          <button
            type="button"
            className={styles.favorite}
            aria-label={favoriteLabel}
            title={favoriteLabel}
            aria-pressed={favorited}
            onClick={event => {
              blurAfterPointerClick(event);
              onToggleFavorite(item);
            }}
          >
            <Star fill={favorited ? 'currentColor' : 'none'} />
          </button>
          <button
            type="button"
            className={`${styles.favorite} ${styles.second}`}
            aria-label="查看详情"
            title="查看详情"
            onClick={event => {
              blurAfterPointerClick(event);
              onOpenDetail(item);
            }}
          >
            <Eye />
          </button>
        </>
      }
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a button on the cover does the same for the keyboard. */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: as above. */}
      <div className={styles.info} onClick={() => onOpenDetail(item)}>
        <h4 className={styles.title}>{name}</h4>
        <p className={styles.figures} data-inset="false">
          <span>{author}</span>
          {hot > 0 && (
            <span className={styles.last} title="热度">
              <Flame /> {formatHot(hot)}
            </span>
          )}
        </p>
      </div>
    </PlazaCard>
  );
}
