import { X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { onWindowEvent } from '@/common/windowEvents';
import { IconButton } from '@/kit/controls/IconButton';
import { usePopoverStack } from '@/kit/overlays/overlayStack';
import { zLayers } from '@/kit/zLayers';
import { ToolboxPane } from './ToolboxPane';
import styles from './toolbox.module.css';

/** The toolboxes at the canvas's edge. It is no dialog, so that a card can be dragged out of it. */
export function ToolboxPanel() {
  const [isOpen, setOpen] = useState(false);
  const close = () => setOpen(false);
  usePopoverStack(isOpen, close);
  useEffect(
    () => onWindowEvent('orvex_open_asset_library', request => setOpen(request?.pane === 'toolbox')),
    [],
  );
  return (
    isOpen && (
      <aside
        aria-label="工具箱"
        className={styles.panel}
        style={{ zIndex: zLayers.DRAWER }}
        // Neither keys nor drops in here are for the canvas.
        data-popovers="toolbox"
        data-internal-drag="true"
      >
        <ToolboxPane onRequestClose={close} />
        <IconButton label="关闭" className={styles.close} onClick={close}>
          <X />
        </IconButton>
      </aside>
    )
  );
}
