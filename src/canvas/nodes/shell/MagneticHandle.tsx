import { Handle } from '@xyflow/react';
import { type ComponentProps, type PointerEvent, useEffect, useRef } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import styles from './handle.module.css';
import { followPointer } from './magnet';

interface MagneticHandleProps extends ComponentProps<typeof Handle> {
  hasKnob?: boolean;
}

/** Connections end on the node's edge; the knob that starts one stands beside it and comes to meet the pointer. */
export function MagneticHandle({ hasKnob, ...props }: MagneticHandleProps) {
  const stop = useRef<() => void>(undefined);
  useEffect(() => () => stop.current?.(), []);

  function attract({ currentTarget: knob, buttons }: PointerEvent<HTMLElement>) {
    const isFollowing = knob.dataset.magnet === 'following' || knob.dataset.magnet === 'home';
    if (isFollowing || buttons !== 0) return;
    stop.current?.();
    stop.current = followPointer(knob, openDocument.viewport.zoom);
  }

  return (
    <Handle {...props} className={styles.handle}>
      {hasKnob && <span className={styles.knob} onPointerEnter={attract} />}
    </Handle>
  );
}
