import { Sparkles } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { dropHeldEnter } from '../keys';
import './button.css';
import './shutterButton.css';

export interface ShutterButtonProps {
  /** A text or number follows "≈"; an element shows as it comes. */
  price?: ReactNode;
  size?: 'md' | 'lg';
  /** Turning true plays the ring, for runs that something else started. */
  fired?: boolean;
  disabled?: boolean;
  /** Changes the button's look, and nothing else. */
  statusClassName?: 'warn' | 'blocked';
  title?: string;
  onFire: () => void;
}

/** The round button that starts a generation, with its price. */
export function ShutterButton({
  price,
  size = 'md',
  fired = false,
  disabled = false,
  statusClassName,
  title,
  onFire,
}: ShutterButtonProps) {
  const [rings, setRings] = useState(0);
  const [wasFired, setWasFired] = useState(fired);
  if (wasFired !== fired) {
    setWasFired(fired);
    if (fired) setRings(rings + 1);
  }
  const isPlain = typeof price === 'string' || typeof price === 'number';
  const isLarge = size === 'lg';
  return (
    <span className={`cx-runcluster ${isLarge ? 'lg' : ''} ${statusClassName ?? ''}`}>
      {price !== undefined && price !== null && (
        <span className="cx-runcluster-price">{isPlain ? `≈${price}` : price}</span>
      )}
      <label className="cx-runcluster-press cx-generates">
        生成
        <button
          type="button"
          className="cx-shutter"
          aria-label="生成"
          title={title}
          disabled={disabled}
          onClick={() => {
            setRings(rings + 1);
            onFire();
          }}
          onKeyDown={dropHeldEnter}
        >
          <Sparkles size={isLarge ? 16 : 14} aria-hidden />
          {rings > 0 && <span key={rings} className="cx-shutter-ring" />}
        </button>
      </label>
    </span>
  );
}
