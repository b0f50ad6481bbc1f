import { PanelsTopLeft, WandSparkles } from 'lucide-react';
import { shownImageOf } from '@/canvas/model/nodeContent';
import type { ToolbarMenuProps } from '@/canvas/nodes/registry/records';
import { withDrawnPicture } from '@/canvas/nodes/shell/withDrawnPicture';
import { sendWindowEvent } from '@/common/windowEvents';
import { MenuList } from '@/kit/overlays/MenuList';
import { Popover } from '@/kit/overlays/Popover';

/** The two panels in which a photo can be retouched. */
export function RetouchMenu({ node: { id: nodeId, data }, anchor, takesFocus, onClose }: ToolbarMenuProps) {
  const open = (mode: 'retouch' | 'retouch-board') =>
    void withDrawnPicture(nodeId, data, latest => {
      const imageUrl = shownImageOf(latest);
      if (imageUrl) sendWindowEvent('orvex_open_image_editor', { nodeId, imageUrl, mode });
    });
  const items = [
    { key: 'canvas', label: 'AI修图', icon: <WandSparkles />, onSelect: () => open('retouch') },
    { key: 'board', label: '白板修图', icon: <PanelsTopLeft />, onSelect: () => open('retouch-board') },
  ];
  return (
    <Popover open anchorEl={anchor} onClose={onClose}>
      <MenuList items={items} autoFocusFirst={takesFocus} onRequestCloseAll={onClose} />
    </Popover>
  );
}
