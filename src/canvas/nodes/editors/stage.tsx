import { type ReactNode, useState } from 'react';
import { selectNodes } from '@/canvas/model/commands/selectNodes';
import type { Size } from '@/canvas/model/records';
import { keepInside } from '@/kit/keepInside';
import { useDownscaledImage } from '@/storage/media/decoding/useDownscaledImage';
import type { NodeView } from '../registry/records';
import type { ImageEditApi } from './editApi';
import styles from './stage.module.css';

export interface StageProps {
  api: ImageEditApi;
  node: NodeView;
  sourceSize: Size;
}

/** The factor at which a picture is seen whole in a box. */
export const containScale = (box: Size, picture: Size) =>
  Math.min(box.width / picture.width, box.height / picture.height);

/** A copy of the edited picture that stays sharp when the user zooms in on it; nothing while it is being made. */
export function useStagePicture(src: string | undefined): string | undefined {
  const [maxEdge] = useState(() => (devicePixelRatio > 1 ? 4096 : 2048));
  return useDownscaledImage(src, maxEdge)?.url;
}

interface StageBoxProps {
  node: NodeView;
  /** Hides the node's body. Set once the stage has its own picture; until then the node's shows through. */
  replacesBody: boolean;
  children: ReactNode;
}

/** Lies over a node's body, with its content in the middle. A press on it brings the keys back to its editor. */
export function StageBox({ node, replacesBody, children }: StageBoxProps) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps clicks from the node
    <div
      role="presentation"
      className={`nodrag nopan ${styles.stage}`}
      data-replaces-body={replacesBody || undefined}
      onPointerDownCapture={() => node.isOnlySelected || selectNodes([node.id])}
      onClick={keepInside}
      onDoubleClick={keepInside}
      onContextMenu={keepInside}
    >
      {children}
    </div>
  );
}
