import { useOpenDocument } from '@/canvas/model/hooks';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { commandRow } from '@/canvas/view/commands/commandRow';
import { runCommand } from '@/canvas/view/commands/userCommands';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { useArmed } from '@/kit/useArmed';
import { projectCommands } from './projectCommands';

/** The row that clears the canvas. Its menus open under a passing pointer, so it wants a second click. */
export function useClearRow(): MenuItem {
  const { armed, press } = useArmed<true>();
  const isEmpty = useOpenDocument('nodeIds').length === 0;
  return {
    ...commandRow(projectCommands.clearCanvas),
    ...(armed && { label: '再次点击确认清空' }),
    disabled: isEmpty,
    keepOpen: !armed,
    onSelect: () => isCanvasReadonly() || press(true, () => runCommand(projectCommands.clearCanvas)),
  };
}
