import { useEffect, useRef, useState } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import swatches from '../swatches.module.css';
import { textBackgrounds } from './backgrounds';
import styles from './toolbar.module.css';

interface BackgroundPaletteProps {
  value: unknown;
  onChange(colour: string): void;
  /** A swatch was chosen, and the palette has closed. */
  onDone(): void;
}

export function BackgroundPalette({ value, onChange, onDone }: BackgroundPaletteProps) {
  const [isOpen, setOpen] = useState(false);
  const box = useRef<HTMLDivElement>(null);
  const current = textBackgrounds.find(entry => entry.value === value) ?? textBackgrounds[0];

  useEffect(() => {
    if (!isOpen) return;
    const closeOutside = ({ target }: PointerEvent) =>
      box.current?.contains(target as Node) || setOpen(false);
    window.addEventListener('pointerdown', closeOutside, true);
    return () => window.removeEventListener('pointerdown', closeOutside, true);
  }, [isOpen]);

  function choose(colour: string) {
    onChange(colour);
    setOpen(false);
    onDone();
  }

  return (
    <div ref={box}>
      <IconButton label="背景颜色" title="背景颜色" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        <i className={swatches.dot} style={{ background: current.value }} />
      </IconButton>
      {isOpen && (
        <div role="menu" aria-label="背景色板" className={`cx-row cx-near ${styles.palette}`}>
          {textBackgrounds.map(entry => (
            <button
              key={entry.key}
              type="button"
              role="menuitemradio"
              aria-checked={entry === current}
              aria-label={entry.label}
              title={entry.label}
              className={swatches.swatch}
              style={{ background: entry.value }}
              onClick={() => choose(entry.value)}
            />
          ))}
          <label className={swatches.custom} title="自定义背景色">
            <input type="color" aria-label="自定义背景色" onChange={event => onChange(event.target.value)} />
          </label>
        </div>
      )}
    </div>
  );
}
