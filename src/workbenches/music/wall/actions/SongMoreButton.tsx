import { PencilLine, RefreshCw } from 'lucide-react';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { MoreMenu } from '@/kit/overlays/MoreMenu';
import { useSongLibrarySave } from '../../handOn/library/LibrarySaveProvider';
import type { MusicWork } from '../../model/musicWork';
import type { MusicWorkbenchActions } from '../../state/musicWorkbench';
import { RegenerateMenuLabel } from './RegenerateMenuLabel';
import { songMoreMenuItems } from './songMoreMenuItems';
import { useRegenerateSong } from './useRegenerateSong';

interface SongMoreButtonProps {
  song: MusicWork;
  actions: MusicWorkbenchActions;
  /** Whether the menu begins with the entries that a row has no buttons for. */
  isLed?: boolean;
  onOpenChange?(isOpen: boolean): void;
}

/** The menu of a finished song. It opens by a click, or when the pointer rests on the button. */
export function SongMoreButton({ song, actions, isLed = false, onOpenChange }: SongMoreButtonProps) {
  const saveToLibrary = useSongLibrarySave(song);
  const { busy, run } = useRegenerateSong(song, actions);
  const leading: MenuItem[] = isLed
    ? [
        { key: 'edit', label: '重新编辑', icon: <PencilLine />, onSelect: () => actions.reEdit(song) },
        {
          key: 'regen',
          label: <RegenerateMenuLabel song={song} />,
          icon: <RefreshCw />,
          disabled: busy,
          onSelect: () => void run(),
        },
        { key: 'sep0', separator: true },
      ]
    : [];
  return (
    <MoreMenu
      opensOnHover
      items={[...leading, ...songMoreMenuItems(song, actions, saveToLibrary)]}
      onOpenChange={onOpenChange}
    />
  );
}
