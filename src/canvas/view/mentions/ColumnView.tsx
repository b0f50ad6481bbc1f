import { useVirtualizer } from '@tanstack/react-virtual';
import { ChevronRight, Folder, FolderOpen } from 'lucide-react';
import { type CSSProperties, type ReactNode, useEffect, useRef } from 'react';
import type { PickerColumn, PickerEntry } from './columns';
import styles from './picker.module.css';
import { labelHeight, rowHeight } from './placement';
import { MediaThumb } from './thumbs';

interface ColumnViewProps {
  column: PickerColumn;
  style: CSSProperties;
  /** The selected entry; nothing while another column is the active one. */
  selectedIndex: number | undefined;
  /** The keys have moved the selection, which may lie out of view. */
  followsSelection: boolean;
  breadcrumbs: ReactNode;
  layoutSwitch: ReactNode;
  onHover(index: number, row: Element): void;
  onActivate(index: number, row: Element): void;
}

/** A library may hold thousands of assets, so only the rows in view are drawn. */
export function ColumnView(props: ColumnViewProps) {
  const { column, selectedIndex, followsSelection } = props;
  const scroller = useRef<HTMLDivElement>(null);
  let count = 0;
  const rows = column.sections.flatMap(section => [
    { section, entry: undefined, index: -1 },
    ...section.entries.map(entry => ({ section, entry, index: count++ })),
  ]);
  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    getItemKey: at => rows[at]?.entry?.id ?? at,
    estimateSize: at => (rows[at]?.entry ? rowHeight : labelHeight),
    overscan: 4,
  });

  // The first entry brings its label along.
  const selectedRow = selectedIndex === 0 ? 0 : rows.findIndex(row => row.index === selectedIndex);
  useEffect(() => {
    if (followsSelection && selectedRow >= 0) list.scrollToIndex(selectedRow);
  }, [list, followsSelection, selectedRow]);

  return (
    <div className={`cx-panel ${styles.panel}`} style={props.style}>
      {props.breadcrumbs}
      <div ref={scroller} className={styles.scroller} role="listbox" aria-label={column.label} tabIndex={-1}>
        <div className={styles.rows} style={{ height: list.getTotalSize() }}>
          {list.getVirtualItems().map(({ key, index: at, start, size }) => {
            const { section, entry, index = -1 } = rows[at] ?? {};
            const style = { top: start, height: size };
            if (!entry) {
              return (
                <div key={key} className={styles.label} style={style}>
                  {section?.label}
                  {section?.isLibraryRoot && props.layoutSwitch}
                </div>
              );
            }
            return (
              <button
                key={key}
                type="button"
                role="option"
                tabIndex={-1}
                aria-selected={index === selectedIndex}
                data-opened={entry.expanded || undefined}
                className={styles.row}
                style={style}
                // Moving selects, and entering doesn't: a list that opens or scrolls under a resting pointer keeps its
                // selection.
                onMouseMove={({ currentTarget }) => props.onHover(index, currentTarget)}
                onClick={({ currentTarget }) => props.onActivate(index, currentTarget)}
              >
                <EntryView entry={entry} />
              </button>
            );
          })}
        </div>
        {column.entries.length === 0 && <p className={styles.empty}>{column.emptyText}</p>}
      </div>
    </div>
  );
}

function EntryView({ entry }: { entry: PickerEntry }) {
  const opens = entry.expanded !== undefined;
  const FolderIcon = entry.expanded ? FolderOpen : Folder;
  return (
    <>
      <span className={styles.thumb}>
        {opens ? (
          <FolderIcon className={styles.icon} />
        ) : (
          <MediaThumb kind={entry.kind} url={entry.thumbnailUrl} />
        )}
      </span>
      <span className={styles.texts}>
        <span className={`cx-cut ${styles.title}`}>{entry.title}</span>
        <span className="cx-cut cx-fine">{entry.subtitle}</span>
      </span>
      {entry.badge && <span className={`cx-fine ${styles.badge}`}>{entry.badge}</span>}
      {opens && <ChevronRight size={14} className={styles.chevron} />}
    </>
  );
}
