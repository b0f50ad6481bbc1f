import { Feather, RotateCw } from 'lucide-react';
import type { PointerEvent } from 'react';
import { MASK_CURSORS } from '../../../masks/cursors';
import type { MaskHandle, MaskHandleId, MaskOverlay as MaskOverlayShape } from '../../../masks/records';
import type { ElementRef } from '../../../model/elements';
import { CornerHandle, EdgeHandle, IconHandle, PointHandle, type Pressable } from '../../handles/handles';
import { keepIconInside } from '../../handles/keepIconInside';
import { CanvasPathOutline, LineHandle, OutlineBox, OutlinePath } from '../../handles/outlines';
import { usePreviewViewport } from '../../viewport/usePreviewViewport';
import { centerOf } from '../boundsFrame';
import styles from '../edit.module.css';
import type { SnapLineReporter } from '../useCanvasGesture';
import type { MaskSpace } from './maskSpace';
import { useMaskOverlayEditing } from './useMaskOverlayEditing';

const POINT_HANDLE_SIZE = 9;

function MaskOutline({ shape, onPointerDown }: Pressable & { shape: MaskOverlayShape }) {
  const { canvasToOverlay, getDisplayScale, sceneLeft, sceneTop } = usePreviewViewport();
  const pressable = { cursor: shape.cursor, onPointerDown };
  const scale = getDisplayScale();
  if (shape.type === 'line')
    return (
      <LineHandle {...pressable} start={canvasToOverlay(shape.start)} end={canvasToOverlay(shape.end)} />
    );
  if (shape.type === 'canvas-path') {
    const transform =
      shape.coordinateSpace === 'canvas' ? `translate(${sceneLeft} ${sceneTop}) scale(${scale})` : undefined;
    return <CanvasPathOutline {...shape} {...pressable} transform={transform} />;
  }
  const box = {
    ...pressable,
    center: canvasToOverlay(shape.center),
    outlineWidth: shape.width * scale,
    outlineHeight: shape.height * scale,
    rotation: shape.rotation,
  };
  return shape.type === 'rect' ? (
    <OutlineBox {...box} dashed={shape.dashed} />
  ) : (
    <OutlinePath {...box} pathData={shape.pathData} />
  );
}

function MaskHandlePart({
  handle,
  space,
  onPointerDown,
}: Pressable & { handle: MaskHandle; space: MaskSpace }) {
  const { canvasToOverlay, viewportSize } = usePreviewViewport();
  const place = canvasToOverlay(space.toCanvas(handle));
  const screen = handle.kind === 'icon' ? keepIconInside(place, viewportSize) : place;
  const part = { screen, cursor: handle.cursor, onPointerDown };
  switch (handle.kind) {
    case 'icon':
      return handle.icon === 'feather' ? (
        <IconHandle {...part} icon={Feather} label="羽化蒙版" />
      ) : (
        <IconHandle {...part} icon={RotateCw} label="旋转蒙版" />
      );
    case 'edge':
      return (
        <EdgeHandle
          {...part}
          label="拉伸蒙版"
          edge={handle.edgeAxis === 'horizontal' ? 'right' : 'bottom'}
          rotation={space.angleToCanvas(handle.rotation ?? 0)}
        />
      );
    case 'point':
      return (
        <PointHandle
          {...part}
          label="锚点"
          size={POINT_HANDLE_SIZE}
          isSelected={handle.isSelected === true}
        />
      );
    case 'corner':
      return <CornerHandle {...part} label="缩放蒙版" />;
  }
}

/** Draws and routes. Where the handles are and what they do is for the mask's definition to say. */
export function MaskOverlay(props: SnapLineReporter & { target: ElementRef }) {
  const { canvasToOverlay } = usePreviewViewport();
  const editing = useMaskOverlayEditing(props);
  if (!editing) return null;

  const { space } = editing;
  const pivot = canvasToOverlay(centerOf(space.bounds));
  const pressOn = (handleId?: MaskHandleId) =>
    handleId && ((press: PointerEvent) => editing.handlePointerDown(press, handleId));
  return (
    <>
      {editing.isCreatingFreeformPathMask && (
        <div
          className={styles.catcher}
          style={{ cursor: MASK_CURSORS.pen }}
          onPointerDown={editing.handleCanvasPointerDown}
        />
      )}
      <div
        className={styles.layer}
        style={{
          transformOrigin: `${pivot.x}px ${pivot.y}px`,
          transform: `rotate(${space.angleToCanvas(0)}deg) scale(${space.flip.x}, ${space.flip.y})`,
        }}
      >
        {editing.overlays.map(shape => (
          <MaskOutline key={shape.id} shape={shape} onPointerDown={pressOn(shape.handleId)} />
        ))}
      </div>
      {editing.handlePositions.map(handle => (
        <MaskHandlePart
          key={JSON.stringify(handle.id)}
          handle={handle}
          space={space}
          onPointerDown={pressOn(handle.id)}
        />
      ))}
    </>
  );
}
