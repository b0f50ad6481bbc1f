import { ChevronRight } from 'lucide-react';
import { Fragment, useLayoutEffect, useRef, useState } from 'react';
import { isReferenceNumber } from '@/canvas/model/mentions/parseMentions';
import { ColumnView } from './ColumnView';
import { canvasSection, type PickerColumn } from './columns';
import { PickerLayer } from './PickerLayer';
import styles from './picker.module.css';
import { placeColumns } from './placement';
import type { MentionCanvasItem, PickerAsset, PickerPosition } from './records';
import { useColumns } from './useColumns';
import { usePickerInput } from './usePickerInput';

export interface MentionPickerProps<Asset, Item> {
  assets: readonly Asset[];
  canvasItems?: readonly Item[];
  /** The word for canvas items. */
  canvasBadge?: string;
  /** Says that there is nothing to offer. */
  emptyText?: string;
  /** How the user gets something to offer. */
  emptyHint?: string;
  /** The text after the at sign. */
  filter: string;
  /** The name that is a mention already, if the text begins with one. */
  mentioned?: string;
  position: PickerPosition;
  selectedIndex: number;
  zIndex?: number;
  onSelect(asset: Asset): void;
  /** Left out, the canvas items aren't shown. */
  onCanvasSelect?(item: Item): void;
  onSelectedIndexChange(index: number): void;
  onClose(): void;
}

/** Offers media of the canvas and of the library, as one list or as columns of categories and folders. */
export function MentionPicker<Asset extends PickerAsset, Item extends MentionCanvasItem>(
  props: MentionPickerProps<Asset, Item>,
) {
  const {
    canvasItems = [],
    canvasBadge: badge = '画布',
    emptyText = '没有可引用的图片或资产',
    filter,
    position,
    mentioned,
    onCanvasSelect: select,
    onClose,
  } = props;
  const layer = useRef<HTMLDivElement>(null);
  const [isHovering, setHovering] = useState(false);
  const canvasSections = select ? [canvasSection(canvasItems, { filter, badge, select })] : [];
  const isWrittenOn = mentioned !== undefined && mentioned !== filter;
  // What was written as a mention isn't looked for in the prompts of others.
  const namesOnly = isWrittenOn || isReferenceNumber(filter);
  const picker = useColumns({ ...props, canvasSections, namesOnly });
  const { columns, activeColumn, activeEntries, selectedIndex } = picker;

  // The mention needs no list. Chinese has no blanks: what follows it is the sentence, unless that is a longer name.
  const isSettled = mentioned !== undefined && activeEntries.length === 0;
  const isOver = isSettled && isWrittenOn;
  useLayoutEffect(() => {
    if (isOver) onClose();
  }, [isOver, onClose]);

  const topOf = (row: Element | null | undefined) => row?.getBoundingClientRect().top ?? position.top;
  const activate = () =>
    picker.activate(activeColumn, selectedIndex, topOf(layer.current?.querySelector('[aria-selected=true]')));
  const move = (by: number) => () => {
    setHovering(false);
    props.onSelectedIndexChange(Math.max(0, Math.min(selectedIndex + by, activeEntries.length - 1)));
  };
  const back = activeColumn > 0 ? () => picker.goBackTo(activeColumn - 1) : undefined;
  const selected = activeEntries[selectedIndex];
  usePickerInput(
    layer,
    {
      Escape: back ?? onClose,
      ArrowLeft: back,
      ArrowRight: selected?.expanded === undefined ? undefined : activate,
      ...(selected
        ? { ArrowDown: move(1), ArrowUp: move(-1), Enter: activate }
        : { Enter: back ? undefined : onClose }),
    },
    onClose,
  );

  const deeper = columns
    .slice(1)
    .map(({ entries }, index) => ({ rowTop: picker.path[index]?.rowTop ?? 0, entryCount: entries.length }));
  const places = placeColumns(position, deeper, { width: innerWidth, height: innerHeight });
  const hidden = columns.length - places.length;
  // Enter right behind it is pressed to go on writing, so the keys stay.
  if (isSettled) return null;

  const layoutSwitch = !filter && (
    <button type="button" tabIndex={-1} className={styles.link} onClick={picker.switchLayout}>
      {picker.layout === 'tree' ? '切换为平铺' : '切换为目录'}
    </button>
  );

  return (
    <PickerLayer ref={layer} position={position} zIndex={props.zIndex}>
      {columns.map((column, at) => {
        const style = places[at - hidden];
        if (!style) return null;
        if (at === 0 && column.entries.length === 0) {
          return (
            <p key="empty" className={`cx-panel ${styles.panel} ${styles.empty}`} style={style}>
              {filter ? `未找到"${filter}"相关引用` : emptyText}
              {!filter && props.emptyHint && <small>{props.emptyHint}</small>}
            </p>
          );
        }
        return (
          <ColumnView
            key={column.key}
            column={column}
            style={style}
            selectedIndex={at === activeColumn ? selectedIndex : undefined}
            followsSelection={!isHovering}
            layoutSwitch={layoutSwitch}
            breadcrumbs={
              at > 0 &&
              at === hidden && <Breadcrumbs columns={columns.slice(0, at + 1)} onGo={picker.goBackTo} />
            }
            onHover={(index, row) => {
              setHovering(true);
              picker.hover(at, index, topOf(row));
            }}
            onActivate={(index, row) => picker.activate(at, index, topOf(row))}
          />
        );
      })}
    </PickerLayer>
  );
}

/** The way to the last of the columns, for those that have left the window. */
function Breadcrumbs({ columns, onGo }: { columns: PickerColumn[]; onGo(column: number): void }) {
  return (
    <nav className={styles.breadcrumbs}>
      {columns.slice(0, -1).map(({ key, label }, at) => (
        <Fragment key={key}>
          <button type="button" tabIndex={-1} className={styles.link} onClick={() => onGo(at)}>
            {label}
          </button>
          <ChevronRight size={12} />
        </Fragment>
      ))}
      {columns.at(-1)?.label}
    </nav>
  );
}
