import { Camera, ChevronFirst, ChevronLast, GalleryHorizontal } from 'lucide-react';
import { useEffect, useEffectEvent } from 'react';
import { isHeard, sendWindowEvent } from '@/common/windowEvents';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { zLayers } from '@/kit/zLayers';
import type { ToolbarMenuProps } from '../registry/records';
import './events';
import { type FrameAction, frameNames, grabFrameToCanvas, useFrameGrabs } from './grabFrame';
import { currentVideoTime } from './videoTime';

const videoFrameMenuItems: { action: FrameAction; Icon: typeof Camera }[] = [
  { action: 'current', Icon: Camera },
  { action: 'first', Icon: ChevronFirst },
  { action: 'last', Icon: ChevronLast },
];

/** The height that the menu needs below its button, with its margins. */
const roomNeeded = 170;

/** Makes a picture of a film's frame. */
export function VideoFrameMenu({ node, anchor, takesFocus, onClose, holdOpen }: ToolbarMenuProps) {
  const { id: nodeId, data } = node;
  const videoUrl = data.video ?? '';
  const running = useFrameGrabs(grabs => grabs[nodeId]);
  useEffect(() => holdOpen(running !== undefined), [holdOpen, running]);

  const closeFromOutside = useEffectEvent(({ target }: Event) => {
    if (!(target instanceof Element && target.closest('[role=menu]'))) onClose();
  });
  useEffect(() => {
    const listening = new AbortController();
    const options = { capture: true, passive: true, signal: listening.signal };
    for (const type of ['wheel', 'resize']) window.addEventListener(type, closeFromOutside, options);
    return () => listening.abort();
  }, []);

  const items: MenuItem[] = videoFrameMenuItems.map(({ action, Icon }) => ({
    key: action,
    label: running === action ? '正在截取…' : `截取${frameNames[action]}`,
    icon: <Icon size={16} />,
    disabled: running !== undefined && running !== action,
    keepOpen: true,
    onSelect: () => void grabFrameToCanvas(nodeId, videoUrl, action).then(isDone => isDone && onClose()),
  }));
  if (isHeard('orvex_open_frame_extractor_at')) {
    items.push(
      { key: 'line', separator: true },
      {
        key: 'free',
        label: '自由抽帧…',
        icon: <GalleryHorizontal size={16} />,
        disabled: running !== undefined,
        onSelect() {
          const initialTime = currentVideoTime(nodeId);
          sendWindowEvent('orvex_open_frame_extractor_at', { nodeId, videoUrl, initialTime });
        },
      },
    );
  }
  const fitsBelow = anchor.getBoundingClientRect().bottom + roomNeeded <= window.innerHeight;
  return (
    <DropdownMenu
      open
      aria-label="抽帧"
      className="nodrag nowheel"
      anchorEl={anchor}
      placement={fitsBelow ? 'bottom' : 'top'}
      align="end"
      gap={6}
      zIndex={zLayers.MENU}
      items={items}
      onClose={onClose}
      takesFocus={takesFocus}
    />
  );
}
