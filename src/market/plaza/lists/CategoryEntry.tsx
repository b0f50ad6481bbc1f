import { PanelLeft } from 'lucide-react';
import { Chip } from '@/kit/controls/Chip';
import { IconButton } from '@/kit/controls/IconButton';
import { toggleDrawer, usePlazaLook } from '../preferences';
import { type CategoryRecord, categoryPath } from './categories';

interface CategoryEntryProps {
  categories: readonly CategoryRecord[];
  selectedId: string | null;
  /** The categories above the chosen one are named too. */
  showsPath?: boolean;
  onClear(): void;
}

/** Opens the categories, and names the one that is chosen. */
export function CategoryEntry({ categories, selectedId, showsPath, onClear }: CategoryEntryProps) {
  const isOpen = usePlazaLook(look => look.isDrawerOpen);
  const path = categoryPath(categories, selectedId).map(({ name }) => name);
  const label = isOpen ? '收起分类' : '展开分类';
  return (
    <>
      <IconButton label={label} title={label} active={isOpen} onClick={() => toggleDrawer()}>
        <PanelLeft />
      </IconButton>
      {path.length > 0 && (
        <span title={path.join(showsPath ? ' / ' : ' › ')}>
          <Chip selected onSelect={() => toggleDrawer(true)} onRemove={onClear}>
            {showsPath ? path.join(' / ') : path.at(-1)}
          </Chip>
        </span>
      )}
    </>
  );
}
