import { Check, Clock, type LucideIcon } from 'lucide-react';
import type { HTMLAttributes, ReactNode } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import styles from './card.module.css';
import { type CardContext, itemDragType, type PaneItem } from './records';

export interface CardAction {
  label: string;
  Icon: LucideIcon;
  run(): void;
}

interface CardProps extends Omit<HTMLAttributes<HTMLLIElement>, 'onClick' | 'onDoubleClick'> {
  name: string;
  context: Omit<CardContext, 'categoryLabel'>;
  face: ReactNode;
  badges?: ReactNode;
  /** The line under the name. */
  note: ReactNode;
  actions: readonly CardAction[];
  /** Stands beside the name. */
  menu?: ReactNode;
  /** A click outside the batch mode. */
  onOpen(): void;
  onDoubleClick?(): void;
}

/** A tile of the grid or a row of the list. One button covers it, and its actions lie above that. */
export function Card(props: CardProps) {
  const { name, context, face, badges, note, actions, menu, onOpen, onDoubleClick, ...listItem } = props;
  const { layout, isBatch, isSelected, onSelect } = context;
  const shownName = name || '未命名';
  return (
    <li
      {...listItem}
      aria-label={shownName}
      className={`${styles.card} ${styles[layout]}`}
      data-selected={isSelected}
    >
      <div className={styles.face}>{face}</div>
      <span className={styles.name}>{shownName}</span>
      <span className={styles.note}>{note}</span>
      <button
        type="button"
        className={styles.press}
        title={shownName}
        aria-pressed={isBatch ? isSelected : undefined}
        // The second click of a double click on a folder lands on whatever lies in that folder.
        onClick={isBatch ? onSelect : ({ detail }) => detail < 2 && onOpen()}
        onDoubleClick={onDoubleClick}
      />
      <div className={styles.badges}>{badges}</div>
      {isBatch ? (
        <span className={styles.check}>{isSelected && <Check size={12} />}</span>
      ) : (
        <>
          <div className={styles.actions}>
            {actions.map(({ label, Icon, run }) => (
              <IconButton
                key={label}
                size="sm"
                label={label}
                title={label}
                onClick={({ detail }) => detail < 2 && run()}
              >
                <Icon size={14} />
              </IconButton>
            ))}
          </div>
          {menu && <div className={styles.menu}>{menu}</div>}
        </>
      )}
    </li>
  );
}

export function CardBadge({ isAlarm, ...span }: HTMLAttributes<HTMLSpanElement> & { isAlarm?: boolean }) {
  return <span {...span} className={styles.badge} data-alarm={isAlarm} />;
}

const dayFormat = new Intl.DateTimeFormat('zh-CN');

interface ItemCardProps extends Omit<CardProps, 'name' | 'note'> {
  item: PaneItem;
  context: CardContext;
}

/** An item's card, which can be dragged into a folder. */
export function ItemCard({ item: { id, name, timestamp }, ...card }: ItemCardProps) {
  const { layout, isBatch, categoryLabel } = card.context;
  const saved = new Date(timestamp || 0);
  const details = layout === 'list' && (
    <>
      <span>{categoryLabel}</span>
      <Clock size={11} />
      {saved.toLocaleString('zh-CN')}
    </>
  );
  return (
    <Card
      {...card}
      name={name}
      // A time from a backup file may lie beyond every calendar.
      note={details || (Number.isNaN(saved.getTime()) ? '' : dayFormat.format(saved))}
      draggable={!isBatch}
      onDragStart={({ dataTransfer }) => {
        dataTransfer.setData(itemDragType, id);
        dataTransfer.setData('text/plain', id);
        dataTransfer.effectAllowed = 'move';
      }}
    />
  );
}

export function TextFace({ children }: { children: string }) {
  return <p className={styles.text}>{children}</p>;
}
