import { create } from 'zustand';
import { exceedsDragThreshold } from '../drag/ground';

export type ContextMenuTarget =
  | { kind: 'object'; objectId: string }
  /** The pressed point on the ground, in scene coordinates. Nothing for a press on the sky. */
  | { kind: 'blank'; groundPoint: [x: number, z: number] | null };

interface RightPress {
  pointerId: number;
  startX: number;
  startY: number;
  groundPoint: [x: number, z: number] | null;
}

interface ContextMenuState {
  /** The object under the pointer. Its report may arrive before that of the press, or after. */
  claim: { pointerId: number; objectId: string } | null;
  pending: RightPress | null;
  menu: { x: number; y: number; target: ContextMenuTarget } | null;
}

export const useViewportContextMenu = create<ContextMenuState>(() => ({
  claim: null,
  pending: null,
  menu: null,
}));

const { getState, setState } = useViewportContextMenu;

/** Opens the menu when the right button is released where it was pressed. Otherwise the press has moved the view. */
export const viewportContextMenu = {
  claimObjectHit: (pointerId: number, objectId: string) => setState({ claim: { pointerId, objectId } }),
  beginRightPress: (pending: RightPress) => setState({ pending, menu: null }),
  cancelRightPress: () => setState({ claim: null, pending: null }),
  closeMenu: () => setState({ menu: null }),

  finishRightPress(x: number, y: number): void {
    const { claim, pending } = getState();
    viewportContextMenu.cancelRightPress();
    if (!pending || exceedsDragThreshold(pending.startX, pending.startY, x, y)) return;
    const target: ContextMenuTarget =
      claim?.pointerId === pending.pointerId
        ? { kind: 'object', objectId: claim.objectId }
        : { kind: 'blank', groundPoint: pending.groundPoint };
    setState({ menu: { x, y, target } });
  },
};
