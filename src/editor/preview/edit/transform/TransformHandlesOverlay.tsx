import { RotateCw, Trash2 } from 'lucide-react';
import type { PointerEvent } from 'react';
import { invokeAction } from '../../../actions/actionRegistry';
import { useEditor } from '../../../core/hooks/useEditor';
import type { ElementBounds } from '../../../geometry/elementBounds';
import { addPoints, type Point, rotatePoint, toRadians } from '../../../geometry/points';
import { clamp } from '../../../model/numbers';
import { cornerCursor } from '../../handles/handleCursors';
import { CornerHandle, EdgeHandle, HANDLE_HIT_AREA_PX, IconHandle } from '../../handles/handles';
import { OutlineBox } from '../../handles/outlines';
import { type PreviewViewportState, usePreviewViewport } from '../../viewport/usePreviewViewport';
import { applyValuesAtPlayhead } from '../applyValuesAtPlayhead';
import {
  CORNER_NAMES,
  CORNERS,
  centerOf,
  EDGES,
  fromElementAxes,
  mirroredLike,
  placeOnCanvas,
} from '../boundsFrame';
import { transformAt, useEditableElements } from '../shownElements';
import { type SnapLineReporter, useCanvasGesture } from '../useCanvasGesture';
import { dragCorner, dragEdge, dragRotation, type TransformDrag } from './transformDrags';

const ROTATION_HANDLE_OFFSET_PX = 22;
const DELETE_HANDLE_OFFSET_PX = 28;
const ICON_MARGIN_PX = 12;

/** Above the element, but inside the viewport: above a clip that fills the picture there is no room. */
function placeIcons(bounds: ElementBounds, { canvasToOverlay, viewportSize }: PreviewViewportState) {
  const along = (offset: Point) => rotatePoint(offset, toRadians(bounds.rotation));
  const topEdge = canvasToOverlay(fromElementAxes(bounds, { x: 0, y: -Math.abs(bounds.height) / 2 }));
  const wanted = addPoints(topEdge, along({ x: 0, y: -ROTATION_HANDLE_OFFSET_PX }));
  const toDelete = along({ x: DELETE_HANDLE_OFFSET_PX, y: 0 });
  const inside = (axis: keyof Point, size: number) =>
    clamp(
      wanted[axis],
      ICON_MARGIN_PX - Math.min(0, toDelete[axis]),
      size - ICON_MARGIN_PX - Math.max(0, toDelete[axis]),
    );
  const rotate = { x: inside('x', viewportSize.width), y: inside('y', viewportSize.height) };
  return { rotate, remove: addPoints(rotate, toDelete) };
}

/** Every selected element gets an outline, and the topmost of them the handles. */
export function TransformHandlesOverlay(reporter: SnapLineReporter) {
  const { timeline, playback } = useEditor();
  const viewport = usePreviewViewport();
  const startGesture = useCanvasGesture(reporter);
  const selected = useEditableElements(useEditor(({ selection }) => selection.getSelectedElements()));
  const target = selected.at(-1);
  if (!target) return null;

  const { trackId, elementId, element, bounds } = target;
  const onScreen = (length: number) => Math.abs(length) * viewport.getDisplayScale();
  const screenOf = (place: Point) => viewport.canvasToOverlay(placeOnCanvas(bounds, place));
  const icons = placeIcons(bounds, viewport);
  const isMirroredText = element.type === 'text' && bounds.width * bounds.height < 0;
  const edges = (['left', 'right', 'bottom'] as const).filter(
    edge => onScreen(edge === 'bottom' ? bounds.width : bounds.height) >= 2 * HANDLE_HIT_AREA_PX,
  );

  const begin = (drag: TransformDrag) => (press: PointerEvent) => {
    const start = { bounds, transform: transformAt(element, playback.getCurrentTime()) };
    startGesture(press, {
      onMove(move) {
        const { values, lines } = drag(start, move);
        const updates = applyValuesAtPlayhead({ element, playheadTime: playback.getCurrentTime(), values });
        timeline.previewElements({ updates: [{ trackId, elementId, updates }] });
        return lines;
      },
    });
  };

  return (
    <>
      {selected.map(shown => (
        <OutlineBox
          key={shown.elementId}
          center={viewport.canvasToOverlay(centerOf(shown.bounds))}
          outlineWidth={onScreen(shown.bounds.width)}
          outlineHeight={onScreen(shown.bounds.height)}
          rotation={shown.bounds.rotation}
        />
      ))}
      {edges.map(edge => (
        <EdgeHandle
          key={edge}
          edge={edge}
          label={`拉伸${EDGES[edge].label}`}
          screen={screenOf(EDGES[edge])}
          rotation={bounds.rotation}
          onPointerDown={begin(dragEdge(edge))}
        />
      ))}
      {CORNER_NAMES.map(corner => (
        <CornerHandle
          key={corner}
          label={`缩放${CORNERS[corner].label}`}
          screen={screenOf(CORNERS[corner])}
          cursor={cornerCursor(mirroredLike(bounds, CORNERS[corner]), bounds.rotation)}
          onPointerDown={begin(dragCorner)}
        />
      ))}
      <IconHandle
        icon={RotateCw}
        label="旋转"
        screen={icons.rotate}
        onPointerDown={begin(dragRotation(isMirroredText ? -1 : 1))}
      />
      <IconHandle
        icon={Trash2}
        label="删除元素"
        cursor="pointer"
        screen={icons.remove}
        onPointerDown={() => invokeAction('delete-selected')}
      />
    </>
  );
}
