import { X } from 'lucide-react';
import { useEffect, useState, useSyncExternalStore } from 'react';
import type { Point } from '@/canvas/model/records';
import { together } from '@/common/together';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { clearRoom, onCoversMoved, wholeCanvas } from '@/kit/covers/covers';
import { zLayers } from '@/kit/zLayers';
import { projection } from '../projection/projection';
import { canvasViewport } from '../viewport/canvasViewport';
import { findNearestNode } from './findNearestNode';
import styles from './notices.module.css';

const restMs = 180;

/** Leads a user who has lost all nodes from view back to the nearest. */
export function OffscreenNodeFinder() {
  const [nearest, setNearest] = useState<Point | null>(null);
  const [isDismissed, setDismissed] = useState(false);

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    function look() {
      const { hasVisible, nearestCenter } = findNearestNode(
        projection.layout().placed,
        canvasViewport.visibleBox(),
      );
      setNearest(nearestCenter);
      if (hasVisible) setDismissed(false);
    }
    function lookAtRest() {
      clearTimeout(timer);
      timer = setTimeout(look, restMs);
    }
    lookAtRest();
    return together(projection.subscribe(lookAtRest), canvasViewport.subscribe(lookAtRest), () =>
      clearTimeout(timer),
    );
  }, []);

  return nearest && !isDismissed && <FinderBar nearest={nearest} onDismiss={() => setDismissed(true)} />;
}

const distanceFromBottom = () => Math.round(wholeCanvas().bottom - clearRoom().bottom + 12);

function FinderBar({ nearest, onDismiss }: { nearest: Point; onDismiss: () => void }) {
  const bottom = useSyncExternalStore(onCoversMoved, distanceFromBottom);
  return (
    <div role="status" className={styles.finder} style={{ bottom, zIndex: zLayers.CHROME }}>
      当前视窗没有节点
      <Button size="sm" onClick={() => canvasViewport.centreOn(nearest)}>
        返回节点
      </Button>
      <IconButton size="sm" label="关闭提示" onClick={onDismiss}>
        <X />
      </IconButton>
    </div>
  );
}
