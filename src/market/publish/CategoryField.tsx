import { ChevronDown, ChevronRight } from 'lucide-react';
import { type KeyboardEvent, use, useState } from 'react';
import { useLoader } from '@/account/useLoader';
import { errorMessage } from '@/common/errors';
import { containsQuery } from '@/common/texts';
import { Button } from '@/kit/controls/Button';
import { FieldId } from '@/kit/controls/Field';
import { SearchInput } from '@/kit/controls/SearchInput';
import { isComposingKey } from '@/kit/keys';
import { Popover } from '@/kit/overlays/Popover';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import { type CategoryRecord, categoryPath } from '../plaza/lists/categories';
import { listTemplateCategories } from '../requests/browse';
import styles from './publish.module.css';

interface CategoryFieldProps {
  value: number | null;
  onChange(id: number): void;
}

/** A leaf of the plaza's categories. */
export function CategoryField({ value, onChange }: CategoryFieldProps) {
  const { button, popover } = usePopoverButton('dialog');
  const { data = [], loading, error, reload } = useLoader(listTemplateCategories);
  const path = categoryPath(data, value === null ? null : String(value));
  return (
    <>
      <button {...button} id={use(FieldId)} type="button" className={styles.category}>
        {path.length > 0
          ? path
              .slice(-8)
              .map(({ name }) => name)
              .join(' / ')
          : '选择分类'}
        <ChevronDown size={14} />
      </button>
      <Popover {...popover} gap={4} className={`cx-panel ${styles.categories}`}>
        {error !== undefined && (
          <p className={styles.note}>
            分类加载失败：{errorMessage(error)}
            <Button size="sm" variant="secondary" onClick={reload}>
              重试
            </Button>
          </p>
        )}
        {loading && <p className={styles.note}>分类加载中…</p>}
        {data.length > 0 && (
          <CategoryTree
            categories={data}
            chosen={path}
            onSelect={chosen => {
              onChange(Number(chosen));
              popover.onClose();
              popover.anchorEl?.focus();
            }}
          />
        )}
      </Popover>
    </>
  );
}

interface CategoryTreeProps {
  categories: readonly CategoryRecord[];
  /** The chosen category below all that hold it. */
  chosen: readonly CategoryRecord[];
  onSelect(id: string): void;
}

function CategoryTree({ categories, chosen, onSelect }: CategoryTreeProps) {
  const [query, setQuery] = useState('');
  const [expanded, setExpanded] = useState(() => new Set(chosen.map(({ id }) => id)));
  const childrenOf = (id: string) => categories.filter(({ parentId }) => parentId === id);
  /** A category that matches shows with all below it, and with whatever holds it. */
  const matching = new Set(
    categories
      .map(({ id }) => categoryPath(categories, id))
      .filter(path => path.some(({ name }) => containsQuery([name], query)))
      .flatMap(path => path.map(({ id }) => id)),
  );

  function toggle(id: string) {
    const next = new Set(expanded);
    if (!next.delete(id)) next.add(id);
    setExpanded(next);
  }

  function row({ id, name }: CategoryRecord, depth: number) {
    if (!matching.has(id)) return null;
    const children = childrenOf(id);
    const isExpanded = query.trim() !== '' || expanded.has(id);
    return (
      <div key={id}>
        <button
          type="button"
          style={{ paddingLeft: `${0.5 + depth * 0.9}rem` }}
          aria-expanded={children.length > 0 ? isExpanded : undefined}
          aria-pressed={children.length > 0 ? undefined : chosen.at(-1)?.id === id}
          onClick={() => (children.length > 0 ? toggle(id) : onSelect(id))}
        >
          {children.length > 0 ? isExpanded ? <ChevronDown /> : <ChevronRight /> : <i />}
          {name}
        </button>
        {isExpanded && children.map(child => row(child, depth + 1))}
      </div>
    );
  }

  const leaves = categories.filter(({ id }) => matching.has(id) && childrenOf(id).length === 0);

  /** The arrows go through the search and the rows. Enter in the search takes the only leaf that is left. */
  function handleKey(event: KeyboardEvent<HTMLElement>) {
    if (isComposingKey(event)) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    const stops = [...event.currentTarget.querySelectorAll<HTMLElement>('input, div > button')];
    const index = stops.indexOf(event.target as HTMLElement);
    if (step) stops.at((index + step) % stops.length)?.focus();
    else if (event.key !== 'Enter' || index !== 0) return;
    else if (leaves.length === 1 && leaves[0]) onSelect(leaves[0].id);
    event.preventDefault();
  }

  const isRoot = ({ parentId }: CategoryRecord) => !categories.some(({ id }) => id === parentId);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the field and buttons in it.
    <div className={styles.tree} onKeyDown={handleKey}>
      <SearchInput autoFocus value={query} onChange={setQuery} placeholder="搜索分类…" />
      {categories.filter(isRoot).map(category => row(category, 0))}
      {matching.size === 0 && <p className={styles.note}>没有匹配的分类</p>}
    </div>
  );
}
