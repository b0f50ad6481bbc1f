import { useEffect, useState } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import { useOverlayPhase } from '@/kit/overlays/useOverlayPhase';
import { usePrefersReducedMotion } from '@/kit/reducedMotion';
import { Spinner } from '@/kit/status/Loading';
import { zLayers } from '@/kit/zLayers';
import { platformHost } from '@/platform/platformHost';
import { imageDecodeGate } from '@/storage/media/decoding/decodeGate';
import { projection } from '../projection/projection';
import { describeRun, freshRun, pollMs, pollRun } from './loadRun';
import styles from './notices.module.css';

/** Tells whether the canvas is still loading, and in the end writes to the log how long it took. Answers how to stop. */
function watchLoading(setLoading: (isLoading: boolean) => void): () => void {
  const startedAt = performance.now();
  let run = freshRun;
  const timer = setInterval(() => {
    const { hydrating, stagedCount } = projection.getSnapshot();
    const isActive = hydrating || imageDecodeGate.active() + imageDecodeGate.waiting() > 0;
    run = pollRun(run, performance.now() - startedAt, isActive);
    setLoading(run.everActive && !run.doneBy);
    if (!run.doneBy) return;
    clearInterval(timer);
    if (platformHost.capabilities.localFiles) {
      platformHost.shell.logError(describeRun(run, openDocument.nodes.length, stagedCount));
    }
  }, pollMs);
  return () => clearInterval(timer);
}

export function CanvasLoadPill() {
  const [isLoading, setLoading] = useState(false);
  useEffect(() => watchLoading(setLoading), []);
  const phase = useOverlayPhase(isLoading, usePrefersReducedMotion() ? 0 : 300);
  if (phase === 'closed') return null;
  return (
    <div
      role="status"
      className={`loadpill ${isLoading ? '' : 'is-exiting '}${styles.pill}`}
      style={{ zIndex: zLayers.CHROME }}
    >
      <Spinner size={14} />
      画布加载中…
    </div>
  );
}
