/*
 * Shows a preset's cover and lets the user replace it with a picture of the canvas. The cover
 * object passed in owns the url, the busy flag and the error; the field itself only knows whether
 * the picker is open. A picked tile goes through pick, which first gets a usable picture from
 * pictureNow and then hands it to cover.onPick.
 */
import { useVirtualizer } from '@tanstack/react-virtual';
import { ImagePlus } from 'lucide-react';
import { useState } from 'react';
import { pictureNow } from '@/generation/results/pictureNow';
import { Button } from '@/kit/controls/Button';
import { Field } from '@/kit/controls/Field';
import { Spinner } from '@/kit/status/Loading';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import { MediaFace } from '../../references/strip/MediaFace';
import { useCanvasMedia } from '../../shell/mediaStrip/canvasMedia';
import panel from '../panels/panel.module.css';
import styles from './custom.module.css';
import type { Cover } from './useCover';

/** The cover of a custom preset, picked from the pictures of the canvas. */
export function CoverField({ cover }: { cover: Cover }) {
  const [isPicking, setPicking] = useState(false);
  async function pick({ url, nodeId }: { url: string; nodeId: string }) {
    // Closes the grid before the waits, so it does not stay open while the picture is fetched.
    setPicking(false);
    const shown = await pictureNow(url, nodeId);
    // When no picture comes back, the present cover stays as it was.
    if (shown) await cover.onPick(shown);
  }
  return (
    <Field label="封面（选填）" isGroup>
      <div className={`cx-row cx-apart ${styles.coverRow}`}>
        <button
          type="button"
          className={`${panel.add} ${styles.cover}`}
          aria-label={cover.url ? '更换封面' : '从画布选择封面'}
          aria-expanded={isPicking}
          onClick={() => setPicking(!isPicking)}
        >
          {cover.busy ? <Spinner /> : <CoverFace key={cover.url} url={cover.url} />}
        </button>
        <p className="cx-note">从画布选一张图作封面；不选则显示文字卡片</p>
        {cover.url && (
          <Button size="sm" variant="ghost" onClick={cover.onRemove}>
            移除封面
          </Button>
        )}
      </div>
      {isPicking && <CanvasPictures onPick={pick} />}
      {cover.error && (
        <p role="alert" className={styles.error}>
          {cover.error}
        </p>
      )}
    </Field>
  );
}

function CoverFace({ url }: { url: string }) {
  const src = useDisplayMediaUrl(url);
  // CoverField gives this component the url as its key, so a new cover mounts it afresh. Without
  // that, one failed image would keep the next from being shown.
  const [hasFailed, setFailed] = useState(false);
  if (src && !hasFailed)
    return <img className="cx-cover" src={src} alt="" draggable={false} onError={() => setFailed(true)} />;
  // Stands in both for no cover and for one that has no source or failed to load; the url tells
  // them apart, so the second case asks to choose again.
  return (
    <>
      <ImagePlus size={16} aria-hidden />
      {url ? '重新选择' : '从画布选择'}
    </>
  );
}

const tilesPerRow = 6;
/**
 * Serves as the estimate and as the drawn height of each row. The rows are never measured, so the
 * two must stay equal or the tiles would drift from their places.
 */
const rowHeight = 66;

/** Draws the rows in view only: a canvas may hold thousands of pictures. */
function CanvasPictures({ onPick }: { onPick(picture: { url: string; nodeId: string }): void }) {
  // Reads the list once, at mount, so the tiles don't shift while the user is choosing. Opening
  // the picker again mounts it anew and takes the present list.
  const [pictures] = useState(() => useCanvasMedia.getState().image);
  // State and not a ref: setting it renders again once the section exists, and the virtualizer
  // then gets its scroll element.
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  // Counts rows, not pictures: 13 pictures make ceil(13 / 6) = 3 rows. Row 2 starts at 132 and
  // takes slice(12, 18), which holds the one picture left, and the spacer is 198 high.
  const rows = useVirtualizer({
    count: Math.ceil(pictures.length / tilesPerRow),
    getScrollElement: () => scroller,
    estimateSize: () => rowHeight,
  });
  // Comes after the hooks, which React needs to run in the same order at every render.
  if (pictures.length === 0) return <p className={`cx-note ${styles.pictures}`}>画布上还没有图片</p>;
  return (
    <section ref={setScroller} className={styles.pictures} aria-label="画布图片">
      <div style={{ height: rows.getTotalSize() }}>
        {rows.getVirtualItems().map(({ index, start }) => (
          <div key={index} className={styles.tiles} style={{ top: start, height: rowHeight }}>
            {pictures.slice(index * tilesPerRow, (index + 1) * tilesPerRow).map(picture => (
              <button
                key={picture.nodeId}
                type="button"
                aria-label={picture.displayName ? `选用「${picture.displayName}」` : '选用这张图'}
                onClick={() => onPick(picture)}
              >
                <MediaFace item={picture} />
              </button>
            ))}
          </div>
        ))}
      </div>
    </section>
  );
}
