import { useEffect, useRef } from 'react';
import styles from '../assets.module.css';
import { effectPreviewRenderer } from './effectPreviewRenderer';

/** The tile shows a detail of a frame of this size. As a whole frame, a blur would be too slight to see on it. */
const uniformDimensions = { width: 960, height: 960 };

/** Fills the positioned box around it. */
export function EffectPreviewTile({ effectType }: { effectType: string }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const targetCanvas = canvas.current;
    if (!targetCanvas) return;
    const callback = () =>
      effectPreviewRenderer.renderPreview({ effectType, params: {}, targetCanvas, uniformDimensions });
    callback();
    return effectPreviewRenderer.onPreviewImageReady({ callback });
  }, [effectType]);
  return <canvas ref={canvas} className={styles.fill} />;
}
