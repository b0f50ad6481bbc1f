import { type ReactNode, useCallback, useState } from 'react';
import { findNodeElement } from '@/canvas/view/flow/nodeElement';
import { clamp } from '@/common/numbers';
import { clearRoom } from '@/kit/covers/covers';
import { FloatingBox } from './FloatingBox';
import styles from './shell.module.css';

/** In the row of names of the nodes below. */
const gap = 4;
const margin = 12;

interface RisingBoxProps {
  nodeId: string;
  className?: string;
  children: ReactNode;
}

/**
 * Hangs close under its node, and rises onto that where the console would cover it. It decides anew only with another
 * size, so that a pan never makes it jump.
 */
export function RisingBox({ nodeId, className = '', children }: RisingBoxProps) {
  const [rise, setRise] = useState(0);
  const follow = useCallback(
    (box: HTMLElement | null) => {
      if (!box) return undefined;
      const sizes = new ResizeObserver(() => {
        const node = findNodeElement(nodeId)?.getBoundingClientRect();
        if (!node) return;
        const bottom = node.bottom + gap + box.offsetHeight;
        setRise(clamp(bottom + margin - clearRoom('bar').bottom, 0, gap + node.height));
      });
      sizes.observe(box);
      return () => sizes.disconnect();
    },
    [nodeId],
  );
  return (
    <FloatingBox
      side="below"
      gap={gap}
      className={`${styles.rising} ${className}`}
      style={{ translate: `0 ${-rise}px` }}
    >
      <div ref={follow}>{children}</div>
    </FloatingBox>
  );
}
