import { useEffect, useRef } from 'react';
import { effectPreviewRenderer } from '../assets/effects/effectPreviewRenderer';
import styles from './backgrounds.module.css';

/** The frame that the blur believes it works on. */
const uniformDimensions = { width: 1920, height: 1080 };

interface BlurPreviewProps {
  blur: { label: string; value: number };
  isSelected: boolean;
  onSelect(): void;
}

export function BlurPreview({ blur: { label, value }, isSelected, onSelect }: BlurPreviewProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const targetCanvas = canvas.current;
    if (!targetCanvas) return;
    const params = { intensity: value };
    const callback = () =>
      effectPreviewRenderer.renderPreview({ effectType: 'blur', params, targetCanvas, uniformDimensions });
    callback();
    return effectPreviewRenderer.onPreviewImageReady({ callback });
  }, [value]);
  return (
    <button
      type="button"
      aria-label={`选择${label}模糊`}
      aria-pressed={isSelected}
      className={styles.swatch}
      onClick={onSelect}
    >
      <canvas ref={canvas} />
      <span className={styles.pill}>{label}</span>
    </button>
  );
}
