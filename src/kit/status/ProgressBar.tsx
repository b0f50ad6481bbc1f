import './progressBar.css';

export interface ProgressBarProps {
  /** From 0 to 100; without it the end can't be told. */
  value?: number;
  size?: 'sm' | 'md';
  className?: string;
}

export function ProgressBar({ value, size = 'md', className }: ProgressBarProps) {
  const percent = value === undefined ? undefined : Math.min(Math.max(value, 0), 100);
  const states = `${size === 'sm' ? 'sm' : ''} ${percent === undefined ? 'indeterminate' : ''}`;
  return (
    <div
      role="progressbar"
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent}
      aria-busy={percent === undefined}
      className={`cx-prog ${states} ${className ?? ''}`}
    >
      <div className="cx-prog-fill" style={{ width: percent === undefined ? undefined : `${percent}%` }} />
    </div>
  );
}
