import type { AssetDragData } from '../../model/dragData';

const ASSET_DRAG_TYPE = 'application/x-timeline-asset';

/** The asset card that is being dragged. It is kept here because a drag's own data can't be read before the drop. */
export function createDragSource() {
  let active: AssetDragData | null = null;
  return {
    begin({ dataTransfer, dragData }: { dataTransfer: DataTransfer; dragData: AssetDragData }): void {
      // Some browsers don't start a drag that carries nothing.
      dataTransfer.setData(ASSET_DRAG_TYPE, dragData.id);
      dataTransfer.effectAllowed = 'copy';
      active = dragData;
    },
    end(): void {
      active = null;
    },
    isActive: (): boolean => active !== null,
    getActive: (): AssetDragData | null => active,
  };
}
