import { useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { onWindowEvent } from '@/common/windowEvents';
import { zLayers } from '@/kit/zLayers';
import styles from './menus.module.css';

const lifeMs = 1100;

/** A fan over the upper left half, where neither the pointer nor a menu covers it. */
const angles = [-225, -180, -135, -90, -45];

/** A short burst where a line that was drawn by hand ended. */
export function DropSparkOverlay() {
  const [spark, setSpark] = useState<{ key: number; left: number; top: number }>();
  useEffect(
    () =>
      onWindowEvent('connectDropSpark', ({ clientX: left, clientY: top }) => {
        if (Number.isFinite(left + top)) setSpark({ key: Date.now(), left, top });
      }),
    [],
  );
  useEffect(() => {
    const timer = spark && setTimeout(() => setSpark(undefined), lifeMs);
    return () => clearTimeout(timer);
  }, [spark]);

  if (!spark) return null;
  const { key, ...place } = spark;
  return createPortal(
    <svg
      key={key}
      aria-hidden
      viewBox="-28 -28 56 56"
      className={`connect-drop-spark ${styles.spark}`}
      style={{ ...place, zIndex: zLayers.MENU }}
    >
      {angles.map(angle => (
        <line key={angle} x1={10} x2={19} transform={`rotate(${angle})`} />
      ))}
    </svg>,
    document.body,
  );
}
