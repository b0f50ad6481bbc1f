import { useEffect, useRef } from 'react';
import { listen } from '@/common/listen';
import { Chip } from '@/kit/controls/Chip';
import styles from './lists.module.css';

interface ChipFilterProps<Value> {
  label: string;
  /** The group's accessible name, where the label is too short for one. */
  ariaLabel?: string;
  items: readonly { value: Value; label: string }[];
  value: Value;
  onSelect(value: Value): void;
  /** The chips stay in one row, which scrolls. */
  scroll?: boolean;
}

export function ChipFilter<Value extends string | number | null>(props: ChipFilterProps<Value>) {
  const { label, ariaLabel = label, items, value, onSelect, scroll } = props;
  const row = useRef<HTMLDivElement>(null);
  // React's wheel listeners are passive, and can't keep the page from scrolling.
  useEffect(() => {
    const element = row.current;
    if (!element || !scroll) return;
    const turn = (event: WheelEvent) => {
      const isWider = element.scrollWidth > element.clientWidth;
      if (!isWider || Math.abs(event.deltaY) <= Math.abs(event.deltaX)) return;
      event.preventDefault();
      element.scrollLeft += event.deltaY;
    };
    return listen(element, 'wheel', turn, { passive: false });
  }, [scroll]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new choice scrolls into view.
  useEffect(() => {
    const chosen = scroll && row.current?.querySelector('[aria-pressed=true]');
    if (chosen) chosen.scrollIntoView({ inline: 'nearest', block: 'nearest', behavior: 'smooth' });
  }, [value, scroll]);
  return (
    <fieldset className={styles.filter} aria-label={ariaLabel}>
      <span className={styles.filterName}>{label}</span>
      <div ref={row} className={styles.chips} data-scrolls={scroll}>
        {items.map(item => (
          <Chip key={item.value} selected={item.value === value} onSelect={() => onSelect(item.value)}>
            {item.label}
          </Chip>
        ))}
      </div>
    </fieldset>
  );
}
