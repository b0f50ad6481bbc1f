import { Ellipsis, PencilLine, RefreshCw } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { useHoverOpenState } from '@/kit/overlays/useHoverOpenState';
import { useSongLibrarySave } from '../../handOn/library/LibrarySaveProvider';
import type { MusicWork } from '../../model/musicWork';
import type { MusicWorkbenchActions } from '../../state/records';
import { RegenerateMenuLabel } from './RegenerateMenuLabel';
import { songMoreMenuItems } from './songMoreMenuItems';
import { useRegenerateSong } from './useRegenerateSong';

interface SongMoreButtonProps {
  song: MusicWork;
  actions: MusicWorkbenchActions;
  /** With the entries that a row has no buttons for. */
  isLed?: boolean;
  onOpenChange?(isOpen: boolean): void;
}

/** What else can be done with a finished song. Opens by a click, or when the pointer rests on it. */
export function SongMoreButton({ song, actions, isLed = false, onOpenChange }: SongMoreButtonProps) {
  const [anchor, setAnchor] = useState<HTMLButtonElement | null>(null);
  const { open, openNow, closeNow, triggerProps, contentProps } = useHoverOpenState();
  const saveToLibrary = useSongLibrarySave(song);
  const { busy, run } = useRegenerateSong(song, actions);
  const report = useEffectEvent((isOpen: boolean) => onOpenChange?.(isOpen));
  useEffect(() => report(open), [open]);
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
    <>
      <IconButton
        ref={setAnchor}
        label="更多操作"
        aria-haspopup="menu"
        aria-expanded={open}
        {...triggerProps}
        onClick={openNow}
      >
        <Ellipsis />
      </IconButton>
      <DropdownMenu
        open={open}
        anchorEl={anchor}
        align="end"
        takesFocus={false}
        className="cx-pointer-menu"
        items={open ? [...leading, ...songMoreMenuItems(song, actions, saveToLibrary)] : []}
        onClose={closeNow}
        onContentMouseEnter={contentProps.onPointerEnter}
        onContentMouseLeave={contentProps.onPointerLeave}
      />
    </>
  );
}
