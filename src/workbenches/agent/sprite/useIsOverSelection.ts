import { type RefObject, useEffect, useEffectEvent, useState } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import { findNodeElement } from '@/canvas/view/flow/nodeElement';
import { together } from '@/common/together';
import { onCoversMoved } from '@/kit/covers/covers';
import { overlap } from '@/kit/overlays/place';
import { type SpritePosition, spriteSize } from './spritePosition';

/** The width of the handles at the sides of a node. */
const handleWidth = 36;

/** Whether the fox would lie on a selected node there. `ref` is in the fox's area. */
export function useIsOverSelection(ref: RefObject<HTMLElement | null>, { x, y }: SpritePosition): boolean {
  const [isOver, setOver] = useState(false);
  const look = useEffectEvent(() => {
    const area = ref.current?.offsetParent?.getBoundingClientRect();
    if (!area) return;
    const [left, top] = [area.left + x, area.top + y];
    const place = {
      left: left - handleWidth,
      top,
      right: left + spriteSize + handleWidth,
      bottom: top + spriteSize,
    };
    setOver(
      openDocument.selectedNodeIds.some(id => {
        const node = findNodeElement(id);
        return node !== undefined && overlap(node.getBoundingClientRect(), place);
      }),
    );
  });
  useEffect(() => {
    return together(onCoversMoved(look), openDocument.subscribe('selectedNodeIds', look));
  }, []);
  return isOver;
}
