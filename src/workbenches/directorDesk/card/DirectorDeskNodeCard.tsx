import { ArrowRight, Box } from 'lucide-react';
import { useMemo, useSyncExternalStore } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import { peekCanvasReadonly, subscribeToReadonly } from '@/canvas/model/readonlyState';
import { GatedImage } from '@/canvas/nodes/body/pictures/GatedImage';
import type { NodeView } from '@/canvas/nodes/registry/records';
import { sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import '../events';
import { offeredBackdrop } from '../document/offeredBackdrop';
import { summarizeDesk } from '../document/summary';
import { storedSceneOf } from '../store/storedScene';
import styles from './card.module.css';

function followDocument(listener: () => void) {
  const stops = [openDocument.subscribe('nodes', listener), openDocument.subscribe('connections', listener)];
  return () => {
    for (const stop of stops) stop();
  };
}

/** A director desk on the canvas: what its scene holds, and the way in. */
export function DirectorDeskNodeCard({ node: { id, data, lodActive } }: { node: NodeView }) {
  const text = storedSceneOf(data);
  const { characterCount, objectCount, cameraCount } = useMemo(() => summarizeDesk(text), [text]);
  const backdrop = useSyncExternalStore(followDocument, () => offeredBackdrop(id, openDocument)?.url);
  const shown = useSmallPicture(backdrop);
  const isReadonly = useSyncExternalStore(subscribeToReadonly, peekCanvasReadonly);
  const open = () => !isReadonly && sendWindowEvent('orvex_open_director_desk', { nodeId: id });
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button below does the same
    <div className={styles.card} onDoubleClick={open}>
      {shown && <GatedImage src={shown} className={styles.backdrop} />}
      <span className={styles.badge}>
        <Box size={12} aria-hidden />
        3D 导演台
      </span>
      {!shown && <Box size={40} strokeWidth={1} aria-hidden className={styles.mark} />}
      {!lodActive && (
        <footer>
          <small>
            {text
              ? `${characterCount} 角色 · ${objectCount} 对象 · ${cameraCount} 机位`
              : '搭建场景，截取分镜'}
          </small>
          {!isReadonly && (
            <Button size="sm" className="nodrag" iconRight={<ArrowRight />} onClick={open}>
              打开
            </Button>
          )}
        </footer>
      )}
    </div>
  );
}
