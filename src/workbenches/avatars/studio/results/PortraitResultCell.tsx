/*
 * Draws one cell of a batch in one of four states: an error, a note on what the order waits for, a
 * skeleton, or the finished picture with its tools. The states are tested in that order, so the
 * tools exist only where there is a url and no error. The actions come from the batch view and get
 * either the url or the batch with the index.
 */
import { Download, ImagePlus, TriangleAlert, UserRoundPlus } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { Skeleton } from '@/kit/status/Loading';
import { MediaTile } from '@/library/pane/MediaTile';
import { useOrderNote } from '@/orders/notes';
import { placeOfPortrait } from '../portraits/runPortraits';
import type { PortraitBatch, PortraitCell } from '../records';
import type { BatchActions } from './PortraitBatchView';
import styles from './results.module.css';

interface PortraitResultCellProps {
  cell: PortraitCell;
  batch: PortraitBatch;
  /**
   * Position in batch.images; it also identifies the place whose order note is read.
   */
  index: number;
  actions: BatchActions;
}

/** A portrait, its place while it is drawn, or the reason why there is none. */
export function PortraitResultCell({ cell: { url, error }, batch, index, actions }: PortraitResultCellProps) {
  const [isTaken, setTaken] = useState(false);
  // Called before the returns below so that the order of hooks stays the same when a cell goes
  // from waiting to drawn.
  const waitsFor = useOrderNote(placeOfPortrait(batch.id, index));
  const { onPreview, onInsert, onDownload, onSave, onUse } = actions;
  // The error wins over everything else, so a cell with both an error and a task shows the error.
  if (error) {
    return (
      <p role="note" className={styles.failure}>
        <TriangleAlert size={16} aria-hidden />
        <span>{error}</span>
      </p>
    );
  }
  // An empty cell {} ends here: with an order note it shows the text, otherwise the skeleton.
  // Below this point url is a non-empty string.
  if (!url) {
    return waitsFor ? (
      <p role="note" className={styles.failure}>
        {waitsFor}
      </p>
    ) : (
      <Skeleton height="100%" radius={10} />
    );
  }

  // Shows the button as loading from the click until onUse resolves.
  async function use() {
    setTaken(true);
    await onUse(batch, index);
    setTaken(false);
  }

  // Without a canvas onInsert is undefined, and so is the first entry; the filter drops it and
  // leaves two tools instead of three.
  const tools = [
    onInsert && { label: '插入画布', icon: <ImagePlus />, onClick: () => onInsert(url) },
    { label: '下载', icon: <Download />, onClick: () => onDownload(url) },
    { label: '存入数字人形象库', icon: <UserRoundPlus />, onClick: () => onSave(batch, index) },
  ].filter(tool => tool !== undefined);
  return (
    <>
      <button type="button" className={styles.picture} aria-label="放大预览" onClick={() => onPreview(url)}>
        <MediaTile isPublic type="image" url={url} />
      </button>
      <div className={styles.tools}>
        {tools.map(({ label, icon, onClick }) => (
          <Tooltip key={label} content={label}>
            <IconButton size="sm" label={label} onClick={onClick}>
              {icon}
            </IconButton>
          </Tooltip>
        ))}
        <Button size="sm" loading={isTaken} onClick={() => void use()}>
          生成数字人
        </Button>
      </div>
    </>
  );
}
