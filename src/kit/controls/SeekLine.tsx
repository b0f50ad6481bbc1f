import type { ComponentProps, CSSProperties } from 'react';
import { shareOf } from './range';

type SeekLineProps = Omit<ComponentProps<'input'>, 'type' | 'style' | 'min' | 'max'> & { max: number };

/** The line of a player, or another range without a label. It begins at 0, and is filled up to its value. */
export function SeekLine({ className = '', ...line }: SeekLineProps) {
  const played = shareOf(Number(line.value ?? line.defaultValue), { min: 0, max: line.max });
  const style = { '--played': `${played * 100}%` } as CSSProperties;
  return <input {...line} type="range" className={`cx-seek ${className}`} style={style} />;
}
