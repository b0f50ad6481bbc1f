import type { ReactNode } from 'react';
import { Chip } from './Chip';

interface HubChipsProps<Id extends string> {
  items: readonly { id: Id; label: string }[];
  value: Id;
  onChange(id: Id): void;
  /** Stands at the right end. */
  trailing?: ReactNode;
}

export function HubChips<Id extends string>({ items, value, onChange, trailing }: HubChipsProps<Id>) {
  return (
    <div className="cx-chips">
      {items.map(({ id, label }) => (
        <Chip key={id} selected={id === value} onSelect={() => onChange(id)}>
          {label}
        </Chip>
      ))}
      {trailing && <span>{trailing}</span>}
    </div>
  );
}
