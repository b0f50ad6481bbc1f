import type { ReactNode } from 'react';
import { useHoverPreview } from '@/canvas/nodes/players/useHoverPreview';
import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';
import { AudioPlayer } from '@/library/audio/AudioPlayer';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import { keptVersions } from '../../project/versions';
import type { ComicVersion } from '../../records';
import styles from './dialogs.module.css';

function Thumbnail({ image }: { image: string }) {
  const shown = useSmallPicture(image);
  const { hoverProps, preview } = useHoverPreview(image, { delayMs: 140, size: 460, placement: 'right' });
  return (
    <span className={styles.thumbnail}>
      {shown && <img className="cx-cover" src={shown} alt="" loading="lazy" {...hoverProps} />}
      {preview}
    </span>
  );
}

interface VersionsProps<Version> {
  /** What they are versions of. */
  of: string;
  versions: readonly Version[];
  note?: string;
  /** Told while there are none. */
  none?: string;
  /** Why none can come back now. */
  held?: string;
  /** Buttons of its own for each. */
  tools?(version: Version): ReactNode;
  onRestore(version: Version): void;
  onClose(): void;
}

/** What was replaced, each with the way back to it. */
export const Versions = <Version extends ComicVersion & { image?: string; audio?: string }>({
  of,
  versions,
  note = `恢复前当前图也会入档，只保留最近 ${keptVersions} 版`,
  none,
  held,
  tools,
  onRestore,
  onClose,
}: VersionsProps<Version>) => (
  <Modal open scrimClosable width={560} title={`${of} · 生成历史`} onClose={onClose}>
    <p className={styles.note}>{note}</p>
    {versions.length === 0 && <p>{none}</p>}
    <ul className={styles.history}>
      {versions.map(version => {
        const { id, image, audio, source, createdAt } = version;
        return (
          <li className="cx-row" key={id}>
            {image && <Thumbnail image={image} />}
            <span className={styles.version}>
              <strong>{source || '生成'}</strong>
              <small>{createdAt ? new Date(createdAt).toLocaleString('zh-CN') : '—'}</small>
              {audio && <AudioPlayer audioUrl={audio} />}
            </span>
            {tools?.(version)}
            <Button
              variant="secondary"
              size="sm"
              disabled={held !== undefined}
              title={held}
              onClick={() => {
                onRestore(version);
                onClose();
              }}
            >
              恢复此版本
            </Button>
          </li>
        );
      })}
    </ul>
  </Modal>
);
