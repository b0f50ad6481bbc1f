import { ArrowDownWideNarrow } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { SearchInput } from '@/kit/controls/SearchInput';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import { kindLabel } from '../model/labels';
import type { MusicWork } from '../model/musicWork';
import type {
  LibraryFilter,
  LibrarySort,
  MusicWorkbenchActions,
  MusicWorkbenchState,
} from '../state/musicWorkbench';
import { countFinished } from './songList';
import styles from './wall.module.css';

const kinds: readonly { id: LibraryFilter; name: string }[] = [
  { id: 'all', name: '全部' },
  { id: 'create', name: kindLabel('create') },
  { id: 'remix', name: kindLabel('remix') },
];

const sorts: readonly { id: LibrarySort; name: string }[] = [
  { id: 'new', name: '最新优先' },
  { id: 'name', name: '按名称' },
  { id: 'dur', name: '按时长' },
];

interface LibraryToolbarProps {
  state: Pick<MusicWorkbenchState, 'libQuery' | 'libFilter' | 'libSort'>;
  actions: MusicWorkbenchActions;
  songs: readonly MusicWork[];
}

export function LibraryToolbar({ state, actions, songs }: LibraryToolbarProps) {
  const { button, popover } = usePopoverButton('menu');
  return (
    <div className={styles.toolbar}>
      <SearchInput
        size="sm"
        value={state.libQuery}
        placeholder="搜索名称或风格"
        ariaLabel="搜索作品"
        onChange={actions.setLibQuery}
      />
      <SegmentedControl
        size="sm"
        aria-label="作品类型"
        value={state.libFilter}
        options={kinds.map(({ id, name }) => ({ value: id, label: `${name} ${countFinished(songs, id)}` }))}
        onChange={actions.setLibFilter}
      />
      <Button {...button} size="sm" variant="ghost" iconLeft={<ArrowDownWideNarrow />}>
        {sorts.find(({ id }) => id === state.libSort)?.name}
      </Button>
      <DropdownMenu
        {...popover}
        align="end"
        aria-label="排序"
        items={sorts.map(({ id, name }) => ({
          key: id,
          label: name,
          selected: id === state.libSort,
          onSelect: () => actions.setLibSort(id),
        }))}
      />
    </div>
  );
}
