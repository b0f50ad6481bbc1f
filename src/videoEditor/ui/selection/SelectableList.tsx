/*
 * Keeps the selection of a list and shares it with the items through context. Items register their
 * elements by id, which lets the marquee measure them and a reveal scroll to them. Clicks, right
 * presses, the marquee and keys all end in `select`; the result is cut down to the listed ids on
 * each render, and an effect then reports it to the caller.
 */
import {
  createContext,
  type MouseEvent,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react';
import { classNames } from '@/kit/classNames';
import type { Point } from '../../geometry/points';
import {
  keepListed,
  type ListSelection,
  noSelection,
  selectByClick,
  selectByMarquee,
  selectOnly,
} from './listSelection';
import { MarqueeBox } from './MarqueeBox';
import styles from './selection.module.css';
import { useMarqueeSelection } from './useMarqueeSelection';

interface SelectableListContext extends ListSelection {
  highlightedId: string | null;
  isBoxSelecting: boolean;
  isSelected(id: string): boolean;
  clearSelection(): void;
  handleItemClick(click: { event: MouseEvent; id: string }): void;
  handleItemMouseDown(press: { event: MouseEvent; id: string }): void;
  registerItem(id: string, element: HTMLElement | null): void;
}

const ListContext = createContext<SelectableListContext | null>(null);

export function useSelectableList(): SelectableListContext {
  const list = useContext(ListContext);
  if (!list) throw new Error('useSelectableList needs a SelectableList around it');
  return list;
}

/** `itemProps` go to the item's element. */
export function useSelectableItem(id: string) {
  const { isSelected, highlightedId, registerItem, handleItemClick, handleItemMouseDown } =
    useSelectableList();
  // The ref must stay the same function between renders. React calls a changed ref with null and
  // then the new one with the element, so each render would unregister and register the item
  // again.
  const ref = useCallback((element: HTMLElement | null) => registerItem(id, element), [id, registerItem]);
  return {
    isSelected: isSelected(id),
    isHighlighted: highlightedId === id,
    itemProps: {
      ref,
      role: 'option',
      // A click leaves the focus on the item: on the list, the next Space would clear the selection and not play.
      tabIndex: -1,
      'aria-selected': isSelected(id),
      'data-selectable-item': id,
      onClick: (event: MouseEvent) => handleItemClick({ event, id }),
      onMouseDown: (event: MouseEvent) => handleItemMouseDown({ event, id }),
    },
  };
}

interface SelectableListProps {
  /**
   * Gives the order for Shift ranges and marquee hits. A selected id that disappears from here is
   * dropped from the selection.
   */
  orderedIds: readonly string[];
  children: ReactNode;
  className?: string;
  ariaLabel?: string;
  /** The item to scroll to and highlight for a moment. */
  revealId?: string | null;
  /**
   * Called when the highlight ends after 1.5 s, but not if `revealId` changes or the list unmounts
   * before that.
   */
  onRevealComplete?: () => void;
  onSelectionChange?: (selection: ListSelection) => void;
}

const revealMs = 1500;

/** Events of an item's menu or dialog arrive here too, from outside the list's element. */
const isOnEmptySpace = ({ target, currentTarget }: MouseEvent) =>
  target instanceof Element && currentTarget.contains(target) && !target.closest('[data-selectable-item]');

/**
 * The corners may come in either order, and touching edges count. An item from 10 to 50 meets a
 * drag from 80 back to 40, as 10 is at most 80 and 50 at least 40. Both points must be in viewport
 * coordinates, like the measured rectangle.
 */
function crosses(element: HTMLElement, from: Point, to: Point): boolean {
  const { left, right, top, bottom } = element.getBoundingClientRect();
  const overlaps = (start: number, end: number, a: number, b: number) =>
    start <= Math.max(a, b) && end >= Math.min(a, b);
  return overlaps(left, right, from.x, to.x) && overlaps(top, bottom, from.y, to.y);
}

/** Items that are selected like files: by click, Ctrl, Shift, the right button and a rubber band. */
export function SelectableList({
  orderedIds,
  children,
  className,
  ariaLabel = '可选项目',
  revealId = null,
  onRevealComplete,
  onSelectionChange,
}: SelectableListProps) {
  const containerRef = useRef<HTMLDivElement>(null);
  // One map for the list's whole life. It is changed in place, so registering an item renders
  // nothing.
  const [elements] = useState(() => new Map<string, HTMLElement>());
  const [chosen, select] = useState(noSelection);
  const [highlightedId, highlight] = useState<string | null>(null);
  const selection = keepListed(chosen, orderedIds);
  // Setting state while rendering makes React render again at once, before ids that are gone can
  // be painted as selected. This ends only because `keepListed` returns the same object when there
  // is nothing to drop; a fresh object each time would loop.
  if (selection !== chosen) select(selection);

  // The effect event calls the latest `onSelectionChange` without making it a dependency, so a new
  // callback alone reports nothing. The first report comes on mounting.
  const report = useEffectEvent((next: ListSelection) => onSelectionChange?.(next));
  useEffect(() => report(selection), [selection]);

  const completeReveal = useEffectEvent(() => onRevealComplete?.());
  useEffect(() => {
    highlight(revealId);
    if (!revealId) return;
    // Refs are set before effects run, so an item that mounts together with its `revealId` is
    // found. If there is no such element, only the scrolling is skipped; the timer still runs.
    elements.get(revealId)?.scrollIntoView({ block: 'center' });
    const timer = setTimeout(() => {
      highlight(null);
      completeReveal();
    }, revealMs);
    return () => clearTimeout(timer);
  }, [revealId, elements]);

  const marquee = useMarqueeSelection<string>({
    ...selection,
    containerRef,
    shouldStartSelection: isOnEmptySpace,
    // Filtering the ordered ids returns the hits in list order, whatever the direction of the
    // drag. Ids without a mounted element are passed over.
    resolveIntersections: ({ startPos, currentPos }) =>
      orderedIds.filter(id => {
        const element = elements.get(id);
        return element && crosses(element, startPos, currentPos);
      }),
    onSelectionChange: change => select(selectByMarquee(change)),
  });

  // Stays the same function because `elements` never changes, which the item refs depend on.
  const registerItem = useCallback(
    (id: string, element: HTMLElement | null) =>
      void (element ? elements.set(id, element) : elements.delete(id)),
    [elements],
  );
  const list: SelectableListContext = {
    ...selection,
    highlightedId,
    isBoxSelecting: marquee.isSelecting,
    isSelected: id => selection.selectedIds.includes(id),
    clearSelection: () => select(noSelection),
    handleItemClick: ({ event, id }) => select(selectByClick(selection, orderedIds, id, event)),
    handleItemMouseDown({ event, id }) {
      // A right press on a selected item keeps the whole selection, so that a menu can act on all
      // of it; on another item it selects just that one. This is done on the press because the
      // right button causes no `click` event.
      if (event.button === 2 && !list.isSelected(id)) select(selectOnly(id));
    },
    registerItem,
  };
  return (
    <div
      ref={containerRef}
      role="listbox"
      aria-label={ariaLabel}
      aria-multiselectable
      tabIndex={0}
      className={classNames(styles.list, className)}
      onMouseDown={marquee.handleMouseDown}
      onClick={event => isOnEmptySpace(event) && !marquee.shouldIgnoreClick() && list.clearSelection()}
      onKeyDown={event => {
        // Only keys pressed with the focus on the list itself count. Those from an item, or from a
        // field or button within it, bubble up here and are left alone.
        if (event.target !== event.currentTarget || !['Enter', ' ', 'Escape'].includes(event.key)) return;
        // With nothing to clear, the key is left to the editor's shortcuts.
        if (list.selectedIds.length === 0) return;
        // Keeps Space from scrolling the list as well.
        event.preventDefault();
        list.clearSelection();
      }}
    >
      <ListContext value={list}>{children}</ListContext>
      <MarqueeBox box={marquee.selectionBox} />
    </div>
  );
}
