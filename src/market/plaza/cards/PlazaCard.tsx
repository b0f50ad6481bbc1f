import { type ReactNode, use, useRef, useState } from 'react';
import { CardShape } from '../lists/cardShape';
import { CoverMedia, type CoverMode } from '../media/CoverMedia';
import { rememberCoverRatio } from '../media/coverRatio';
import styles from './cards.module.css';

interface PlazaCardProps {
  cover: {
    mode: CoverMode;
    cover_url?: string | null;
    poster_url?: string | null;
    cover_w?: number;
    cover_h?: number;
  };
  title: string;
  /** Says what a click on the cover does, for whoever can't see it. */
  openLabel: string;
  openTitle?: string;
  onOpen(): void;
  interactive?: boolean;
  /** Stands in place of the cover. */
  text?: ReactNode;
  /** Over the cover, each in its corner. */
  chips?: ReactNode;
  children: ReactNode;
  /** Marks for whoever looks for the card. */
  data?: Record<`data-${string}`, string>;
}

/** The frame of every card: a cover that a click opens, and what is known of it. */
export function PlazaCard(props: PlazaCardProps) {
  const { cover, title, openLabel, openTitle, onOpen, interactive, text, chips, children, data } = props;
  const card = useRef<HTMLElement>(null);
  const list = use(CardShape);
  // Either one counts: a click on the card's own buttons takes the focus away again.
  const [isPointedAt, setPointedAt] = useState(false);
  const [isFocused, setFocused] = useState(false);
  function measure(width: number, height: number) {
    // The marketplace has told the size of most covers.
    if (cover.cover_w && cover.cover_h) return;
    if (rememberCoverRatio(cover.cover_url, width, height) && card.current) list?.reshape(card.current);
  }
  return (
    <article
      {...data}
      ref={card}
      className={`ps-mcard ${styles.card}`}
      data-cover={text ? 'none' : 'yes'}
      onPointerEnter={() => setPointedAt(true)}
      onPointerLeave={() => setPointedAt(false)}
      onFocus={() => setFocused(true)}
      onBlur={() => setFocused(false)}
    >
      <div className={styles.cover}>
        {text || (
          <CoverMedia
            mode={cover.mode}
            src={cover.cover_url}
            poster={cover.poster_url}
            alt={title}
            interactive={interactive}
            hovered={isPointedAt || isFocused}
            onMeasure={measure}
          />
        )}
        <button
          type="button"
          className={`cx-fill ${styles.open}`}
          aria-label={openLabel}
          title={openTitle}
          onClick={({ detail }) => {
            // The second click of a double click would put a style on the canvas twice.
            if (detail > 1) return;
            setPointedAt(false);
            setFocused(false);
            onOpen();
          }}
        />
        {chips}
      </div>
      {children}
    </article>
  );
}

/** The shape of a card that shows a text. */
export const textRatio = 1.6;
