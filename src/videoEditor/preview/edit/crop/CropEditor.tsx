import { type PointerEvent, useEffect, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { usePointerDrag } from '@/kit/pointerDrag';
import { offerInteractionCancel } from '../../../actions/interactionCancel';
import { useEditor } from '../../../core/hooks/useEditor';
import {
  type CropHandle,
  dragCropRect,
  FULL_CROP_RECT,
  fitCropRectToAspect,
  isFullCropRect,
  toNormalizedAspect,
} from '../../../geometry/crop';
import { type Point, subtractPoints } from '../../../geometry/points';
import { shareOf } from '../../../masks/maskFrame';
import { type CropRect, type ElementRef, isCroppableElement } from '../../../model/elements';
import { useWindowKeys } from '../../useWindowKeys';
import { usePreviewViewport } from '../../viewport/usePreviewViewport';
import { BoxHandle } from '../BoxHandle';
import { CORNER_NAMES, CORNERS, EDGE_NAMES, placeOnCanvas, toElementAxes } from '../boundsFrame';
import { useEditableElements } from '../shownElements';
import styles from './crop.module.css';
import { applyCrop, endCropping, endCroppingOnOtherWork } from './cropSession';

/** Free, the source's, or a width over a height in pixels. */
type AspectChoice = null | 'source' | number;

const ASPECT_PRESETS: readonly { label: string; value: AspectChoice }[] = [
  { label: '自由', value: null },
  { label: '原始', value: 'source' },
  { label: '16:9', value: 16 / 9 },
  { label: '9:16', value: 9 / 16 },
  { label: '4:3', value: 4 / 3 },
  { label: '1:1', value: 1 },
];

export function CropEditor({ target }: { target: ElementRef }) {
  const editor = useEditor();
  const { canvasToOverlay, screenToCanvas, sceneTop, sceneHeight } = usePreviewViewport();
  const drag = usePointerDrag(offerInteractionCancel);
  const [shown] = useEditableElements([target]);
  const [rect, setRect] = useState(() => {
    const stored = editor.timeline.getElementByRef(target);
    return (stored && isCroppableElement(stored) && stored.crop) || FULL_CROP_RECT;
  });
  // Aspects are fitted into what was last drawn by hand: each into the one before, trying them would shrink the frame away.
  const [drawn, setDrawn] = useState(rect);
  const [aspect, setAspect] = useState<AspectChoice>(null);
  const apply = () => applyCrop(editor, target, isFullCropRect({ rect }) ? undefined : rect);

  useEffect(() => endCroppingOnOtherWork(editor, target), [editor, target]);
  useWindowKeys({ Enter: apply, Escape: endCropping });
  if (!shown || !isCroppableElement(shown.element)) return null;

  const { bounds, element } = shown;
  const asset = editor.media.getAssets().find(({ id }) => id === element.mediaId);
  const canvas = editor.project.getActive().settings.canvasSize;
  const sourceAspect =
    asset?.width && asset.height ? asset.width / asset.height : canvas.width / canvas.height;
  const normalize = (choice: AspectChoice) =>
    choice === 'source' ? 1 : choice && toNormalizedAspect({ pixelAspect: choice, sourceAspect });

  function choose(choice: AspectChoice) {
    const normalizedAspect = normalize(choice);
    setAspect(choice);
    if (normalizedAspect) setRect(fitCropRectToAspect({ rect: drawn, normalizedAspect }));
  }

  function draw(next: CropRect) {
    setRect(next);
    setDrawn(next);
  }

  function reset() {
    setAspect(null);
    draw(FULL_CROP_RECT);
  }

  const begin = (handle: CropHandle) => (press: PointerEvent) => {
    const origin = screenToCanvas(press);
    if (!origin || press.button !== 0) return;
    drag.start(press, {
      onMove(event) {
        const delta = subtractPoints(
          toElementAxes(bounds, screenToCanvas(event) ?? origin),
          toElementAxes(bounds, origin),
        );
        const [deltaX, deltaY] = [shareOf(delta.x, bounds.width), shareOf(delta.y, bounds.height)];
        draw(dragCropRect({ rect, handle, deltaX, deltaY, normalizedAspect: normalize(aspect) }));
      },
    });
  };

  function screenOf(place: Point, { x, y, width, height }: CropRect = rect): Point {
    const inSource = { x: 2 * x + (place.x + 1) * width - 1, y: 2 * y + (place.y + 1) * height - 1 };
    return canvasToOverlay(placeOnCanvas(bounds, inSource));
  }
  const box = { bounds, screenOf };
  function outlineOf(part: CropRect): string {
    const corners = CORNER_NAMES.map(corner => screenOf(CORNERS[corner], part));
    return `M${corners.map(({ x, y }) => `${x} ${y}`).join('L')}Z`;
  }

  return (
    <>
      <svg className={styles.shade} role="none">
        <path className={styles.outside} d={outlineOf(FULL_CROP_RECT) + outlineOf(rect)} />
        <path
          className={styles.box}
          d={outlineOf(rect)}
          aria-label="移动裁剪框"
          onPointerDown={begin('move')}
        />
      </svg>
      <div
        role="toolbar"
        aria-label="裁剪"
        className={`cx-panel ${styles.bar}`}
        style={{ top: `min(100%, ${sceneTop + sceneHeight}px)` }}
      >
        {ASPECT_PRESETS.map(({ label, value }) => (
          <button
            key={label}
            type="button"
            className={styles.aspect}
            aria-pressed={value === aspect}
            onClick={() => choose(value)}
          >
            {label}
          </button>
        ))}
        <span className={styles.divider} />
        <Button size="sm" variant="ghost" onClick={reset}>
          重置
        </Button>
        <Button size="sm" variant="ghost" onClick={endCropping}>
          取消
        </Button>
        <Button size="sm" onClick={apply}>
          完成
        </Button>
      </div>
      {/* After the bar, which would cover those that come to lie under it. */}
      {[...EDGE_NAMES, ...CORNER_NAMES].map(place => (
        <BoxHandle key={place} {...box} place={place} verb="裁剪" onPointerDown={begin(place)} />
      ))}
    </>
  );
}
