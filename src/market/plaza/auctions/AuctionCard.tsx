import { Clock, Lock } from 'lucide-react';
import { useState } from 'react';
import { serverNow } from '@/platform/serverClock';
import { formatFen, modeLabels } from '../../formats';
import type { PlazaAuctionItem } from '../../records';
import { formatMktTime } from '../../trade/times';
import { CardTopics } from '../cards/CardTopics';
import styles from '../cards/cards.module.css';
import { LOCKED_PROMPT_LABEL } from '../cards/cardTexts';
import { PlazaCard } from '../cards/PlazaCard';
import { initialCoverRatio } from '../media/coverRatio';
import { AuctionCountdown } from './AuctionCountdown';

interface AuctionCardProps {
  item: PlazaAuctionItem;
  active: boolean;
  onOpen(templateId: string): void;
  onTagClick(id: string): void;
}

export const heightOfAuctionCard = (item: PlazaAuctionItem, width: number, line: number): number =>
  width / initialCoverRatio(item) + (3 + Number(Boolean(item.tags?.length))) * line + 20;

export function AuctionCard({ item, active, onOpen, onTagClick }: AuctionCardProps) {
  const {
    template_id: id,
    mode,
    ends_at: endsAt,
    highest_price: highest,
    author_display_name = '匿名',
  } = item;
  const [hasEnded, setEnded] = useState(() => Date.parse(endsAt) <= serverNow());
  const deadline = formatMktTime(endsAt);
  const price = highest === null ? '暂无出价' : formatFen(highest);
  const author = `原创 ${author_display_name}`;
  return (
    <PlazaCard
      cover={{ ...item, mode: mode === 'prompt' ? 'image' : mode }}
      title={LOCKED_PROMPT_LABEL}
      openLabel={`打开详情：${LOCKED_PROMPT_LABEL}（${modeLabels[mode]} · 竞价中 ${price} · ${author}）`}
      onOpen={() => onOpen(id)}
      data={{ 'data-template-id': id, 'data-mode': mode, 'data-listing-kind': 'auction' }}
      chips={
        <>
          <span className={styles.topLeft}>
            <span className={styles.chip} title={LOCKED_PROMPT_LABEL}>
              <Lock />
            </span>
          </span>
          <span className={styles.bottomLeft}>
            <span className={`${styles.chip} ${styles.price}`}>{price}</span>
            {deadline && (
              <span className={`${styles.chip} ${styles.price}`} data-ended={hasEnded}>
                <Clock />
                <AuctionCountdown endsAt={endsAt} active={active} onEnded={() => setEnded(true)} />
              </span>
            )}
          </span>
        </>
      }
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the cover's button does the same for the keyboard. */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: as above. */}
      <div className={styles.info} onClick={() => onOpen(id)}>
        <h4 className={styles.title}>
          <Lock />
          {LOCKED_PROMPT_LABEL}
        </h4>
        <p className={styles.byline}>{author}</p>
        <p className={styles.figures} data-inset="false">
          <span>{deadline ? `截止 ${deadline}` : '未开拍'}</span>
          <span className={styles.last} title="出价笔数">
            {item.bid_count} 笔
          </span>
        </p>
      </div>
      <CardTopics tags={item.tags} onTagClick={onTagClick} />
    </PlazaCard>
  );
}
