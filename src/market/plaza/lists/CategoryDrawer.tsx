/*
 * Shows categories as a foldable tree in which one, or none for "all", is selected. The drawer
 * holds the state and passes a single `Tree` object down, through which the recursive items look
 * up their children and fold. A branch is open if the user opened it or if it lies above the
 * selection. The opened ones are saved as a preference; those closed by hand are remembered only
 * for the present selection.
 */
import { ChevronRight } from 'lucide-react';
import { useMemo, useState } from 'react';
import { groupBy } from '@/common/groupBy';
import { expandedCategories } from '../preferences';
import { type CategoryRecord, categoryPath } from './categories';
import styles from './lists.module.css';

interface CategoryDrawerProps {
  categories: readonly CategoryRecord[];
  selectedId: string | null;
  onSelect(id: string | null): void;
  open?: boolean;
  allLabel?: string;
}

interface Tree {
  childrenOf(id: string | null): readonly CategoryRecord[];
  isExpanded(id: string): boolean;
  toggle(id: string): void;
}

export function CategoryDrawer(props: CategoryDrawerProps) {
  const { categories, selectedId, onSelect, open = true, allLabel = '全部分类' } = props;
  // `read` is passed uncalled, so the saved ids are read once, at mount.
  const [expanded, setExpanded] = useState(expandedCategories.read);
  // Closed by hand, it stays so until another category is chosen.
  const [closed, setClosed] = useState<{ under: string | null; ids: readonly string[] }>({
    under: null,
    ids: [],
  });

  // A category whose parent isn't in the list is placed at the top level. With a parent "x" that
  // is absent it is grouped under null; otherwise it would not be shown at all.
  const byParent = useMemo(() => {
    const ids = new Set(categories.map(({ id }) => id));
    return groupBy(categories, ({ parentId }) => (parentId && ids.has(parentId) ? parentId : null));
  }, [categories]);
  // Leaves out the last entry, so selecting a category opens the way to it but not the category
  // itself.
  const above = categoryPath(categories, selectedId).slice(0, -1);
  // A list made under another selection counts as empty, which resets it without an effect.
  const closedNow = closed.under === selectedId ? closed.ids : [];
  const tree: Tree = {
    childrenOf: id => byParent.get(id) ?? [],
    // Closing by hand outweighs both reasons to be open. For a selected C with the path A, B, C,
    // both A and B are open; closing B records it under C, and B stays shut until the selection
    // changes.
    isExpanded: id => (expanded.includes(id) || above.some(one => one.id === id)) && !closedNow.includes(id),
    // Both lists have to change. Taking an id out of `expanded` alone would not close a branch
    // above the selection, and opening must also lift an earlier closing. The id is filtered out
    // before it is added, so neither list holds it twice.
    toggle(id) {
      const opens = !tree.isExpanded(id);
      const others = expanded.filter(one => one !== id);
      const next = opens ? [...others, id] : others;
      setExpanded(next);
      expandedCategories.write(next);
      const rest = closedNow.filter(one => one !== id);
      setClosed({ under: selectedId, ids: opens ? rest : [...rest, id] });
    },
  };
  // A closed drawer drops the tree but keeps the component, so the folding state is still there
  // when it opens again.
  return (
    <div className={styles.drawer} data-open={open}>
      {open && (
        <nav aria-label="分类">
          <span className={styles.categoryRow}>
            <span className={styles.noFold} />
            <button
              type="button"
              className={styles.category}
              aria-pressed={selectedId === null}
              onClick={() => onSelect(null)}
            >
              {allLabel}
            </button>
          </span>
          {tree.childrenOf(null).map(category => (
            <CategoryDrawerItem
              key={category.id}
              category={category}
              tree={tree}
              selectedId={selectedId}
              onSelect={onSelect}
            />
          ))}
        </nav>
      )}
    </div>
  );
}

interface CategoryDrawerItemProps extends Pick<CategoryDrawerProps, 'selectedId' | 'onSelect'> {
  category: CategoryRecord;
  tree: Tree;
}

/**
 * Renders a row and, if open, its children by calling itself. Folding and selecting are separate
 * buttons, so a branch can be opened without changing the selection.
 */
function CategoryDrawerItem({ category, tree, selectedId, onSelect }: CategoryDrawerItemProps) {
  const { id, name } = category;
  const children = tree.childrenOf(id);
  const isExpanded = tree.isExpanded(id);
  return (
    <>
      <span className={styles.categoryRow}>
        {children.length > 0 ? (
          <button
            type="button"
            className={styles.fold}
            aria-label={isExpanded ? '折叠' : '展开'}
            aria-expanded={isExpanded}
            onClick={() => tree.toggle(id)}
          >
            <ChevronRight />
          </button>
        ) : (
          <span className={styles.noFold} />
        )}
        <button
          type="button"
          className={styles.category}
          title={name}
          aria-pressed={selectedId === id}
          onClick={() => onSelect(id)}
        >
          {name}
        </button>
      </span>
      {isExpanded && children.length > 0 && (
        <div className={styles.children}>
          {children.map(child => (
            <CategoryDrawerItem
              key={child.id}
              category={child}
              tree={tree}
              selectedId={selectedId}
              onSelect={onSelect}
            />
          ))}
        </div>
      )}
    </>
  );
}
