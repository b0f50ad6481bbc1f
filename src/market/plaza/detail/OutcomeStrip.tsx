/*
 * Shows a grid of outcomes that begins with the ones handed in and grows by a page with each
 * click. Pages fetched here are kept in local state and merged with the props at render, so both
 * sources can change on their own. The button stays as long as fewer are shown than `total` and a
 * `templateId` is there to ask with. A click on a picture or film hands that outcome to `onView`;
 * the caller decides how it opens.
 */
import { Film, ImageIcon, Music, TextQuote } from 'lucide-react';
import { useState } from 'react';
import { errorMessage } from '@/common/errors';
import { Button } from '@/kit/controls/Button';
import { Banner } from '@/kit/status/Banner';
import { modeLabels } from '../../formats';
import type { MktOutcome } from '../../records';
import { listOutcomes } from '../../requests/browse';
import { CoverMedia } from '../media/CoverMedia';
import styles from './detail.module.css';

interface OutcomeStripProps {
  templateId?: string;
  outcomes: readonly MktOutcome[];
  total?: number;
  onView(outcome: MktOutcome): void;
}

const icons = { image: ImageIcon, video: Film, audio: Music, prompt: TextQuote };
const pageSize = 24;

/** What others have made with a work. */
export function OutcomeStrip({ templateId, outcomes, total = outcomes.length, onView }: OutcomeStripProps) {
  const [more, setMore] = useState<MktOutcome[]>([]);
  // The next page to ask for. It starts at 1 although some outcomes came with the props: what
  // overlaps is dropped when `shown` is built.
  const [page, setPage] = useState(1);
  const [isLoading, setLoading] = useState(false);
  const [error, setError] = useState<string>();
  // An outcome present in both sources is taken from the props, so a fresh copy from the parent
  // replaces the fetched one, and React keys stay unique.
  const known = new Set(outcomes.map(({ id }) => id));
  const shown = [...outcomes, ...more.filter(({ id }) => !known.has(id))];

  async function loadMore(id: string) {
    setLoading(true);
    setError(undefined);
    try {
      const { items } = await listOutcomes(id, { page, page_size: pageSize });
      // Works from the latest list rather than the one of this render, and skips ids that an
      // earlier page already brought.
      setMore(last => [...last, ...items.filter(item => last.every(one => one.id !== item.id))]);
      // Reached only on success: after a failure the same page is asked for again.
      setPage(page + 1);
    } catch (failure) {
      setError(errorMessage(failure, '加载失败，请重试'));
    }
    setLoading(false);
  }

  return (
    <section className={styles.outcomes} aria-label="效果展示">
      <h3>
        效果展示 <small className="cx-fine">{total} WORKS</small>
        <small className={`cx-fine ${styles.aside}`}>审核通过后自动关联</small>
      </h3>
      {total === 0 ? (
        <p className={styles.noOutcome}>暂无效果展示 · 审核通过后自动关联</p>
      ) : (
        <div className={styles.outcomeGrid}>
          {shown.map(outcome => (
            <Outcome key={outcome.id} outcome={outcome} onView={onView} />
          ))}
        </div>
      )}
      {error && <Banner variant="err">{error}</Banner>}
      {templateId && shown.length < total && (
        <Button variant="secondary" size="sm" loading={isLoading} onClick={() => loadMore(templateId)}>
          {isLoading ? '加载中…' : `查看全部 ${total} 个`}
        </Button>
      )}
    </section>
  );
}

function Outcome({ outcome, onView }: { outcome: MktOutcome; onView(outcome: MktOutcome): void }) {
  const { mode, preview_url: src, poster_url: poster, author_display_name: author = '匿名' } = outcome;
  const Icon = icons[mode];
  // Shared by both forms below. A picture prefers its poster in the grid and falls back to the
  // source itself.
  const content = (
    <>
      <CoverMedia
        compact
        mode={mode === 'prompt' ? 'image' : mode}
        src={mode === 'image' ? poster || src : src}
        poster={poster}
        alt={author}
      />
      <span className={styles.outcomeMode}>
        <Icon /> {modeLabels[mode]}
      </span>
      <span className={styles.outcomeAuthor}>{author}</span>
    </>
  );
  // Audio, prompts and anything without a source stay plain boxes, since there is nothing to
  // enlarge.
  if (!src || (mode !== 'image' && mode !== 'video')) return <div className={styles.outcome}>{content}</div>;
  return (
    <button
      type="button"
      className={styles.outcome}
      aria-label={`查看大图 · ${author}`}
      title={mode === 'video' ? '播放视频' : '查看大图'}
      onClick={() => onView(outcome)}
    >
      {content}
    </button>
  );
}
