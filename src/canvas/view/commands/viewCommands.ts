/*
 * Ties the viewport's zoom and fit actions and the minimap switch to their labels and shortcuts.
 */
import { toast } from '@/kit/dialogs/toast';
import { toggleMiniMap } from '../flow/controls/controlFlags';
import { canvasViewport } from '../flow/viewport/canvasViewport';
import { labelWithShortcut } from './keys/keymap';
import type { UserCommand } from './userCommands';

/**
 * `runCommand` hands `run` a target; `fitView` is wrapped so that it does not receive this as an
 * argument.
 */
export const viewCommands = {
  zoomIn: { id: 'zoom-in', label: '放大', shortcut: 'zoomIn', run: canvasViewport.zoomIn },
  zoomOut: { id: 'zoom-out', label: '缩小', shortcut: 'zoomOut', run: canvasViewport.zoomOut },
  fitView: { id: 'fit-view', label: '适配视图', shortcut: 'fitView', run: () => canvasViewport.fitView() },
  toggleMinimap: {
    id: 'toggle-minimap',
    label: '显示小地图',
    shortcut: 'toggleMinimap',
    run() {
      // The flag that comes back from the toggle picks the wording, so the switch must happen
      // before the toast is built.
      const label = toggleMiniMap() ? '显示小地图' : '隐藏小地图';
      toast.info(labelWithShortcut(label, 'toggleMinimap'), 1500);
    },
  },
} satisfies Record<string, UserCommand>;
