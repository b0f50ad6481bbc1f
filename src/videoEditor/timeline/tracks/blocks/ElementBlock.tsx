import { memo, useLayoutEffect, useRef } from 'react';
import { elementEnd, isMediaBacked, type TimelineElement } from '../../../model/elements';
import type { MediaAsset } from '../../../model/media';
import { TRACK_TYPE_BY_ELEMENT_TYPE } from '../../../model/tracks';
import { ElementKeyframes } from '../../tools/keyframes/ElementKeyframes';
import { getTrackHeight } from '../../view/rows';
import { timeToPixelPosition } from '../../view/scale';
import { useTimelineView } from '../../view/viewContext';
import { pressElement } from '../gestures/elementDrag';
import { dragOffsets } from '../gestures/gestureState';
import { pressTrimHandle } from '../gestures/trimDrag';
import styles from './blocks.module.css';
import { ClipSoundLines } from './ClipSoundLines';
import { ElementContent } from './ElementContent';

export const MIN_ELEMENT_WIDTH_PX = 4;
/** A narrower block is a plain bar: nothing in it could be read, and a long cut shows hundreds of them. */
export const MIN_DETAILED_WIDTH_PX = 20;
/** A narrower block has no room for a character of its name and the dots after it. */
const MIN_NAMED_WIDTH_PX = 40;
/** On a narrower block the two handles would leave nothing to move it by. */
const MIN_TRIMMED_WIDTH_PX = 10;
/** Few wider blocks fit into the view, so those can afford new pictures at every step of a zoom. */
const MAX_STRETCHED_WIDTH_PX = 400;

const WAITING_HINT =
  '原来的画面已删除，先不出声、不显示。在这里放入新画面，就归新画面；右键可取消静音或显示。';

export function blockSpan(element: TimelineElement, zoomLevel: number) {
  const left = timeToPixelPosition(element.startTime, zoomLevel);
  return {
    left,
    width: Math.max(MIN_ELEMENT_WIDTH_PX, timeToPixelPosition(elementEnd(element), zoomLevel) - left),
  };
}

interface ElementBlockProps {
  element: TimelineElement;
  trackId: string;
  asset: MediaAsset | undefined;
  zoomLevel: number;
  isZooming: boolean;
  /** The part of the block that is near the view, from its left edge. It stays the same while all of it is. */
  visibleLeft: number;
  visibleRight: number;
  isLocked: boolean;
  isSelected: boolean;
  isDragged: boolean;
  isTrimmed: boolean;
  isDropTarget: boolean;
}

function followDrag(block: HTMLElement, elementId: string): () => void {
  function place() {
    const { x, yByElementId } = dragOffsets.getState();
    block.style.translate = `${x}px ${yByElementId.get(elementId) ?? 0}px`;
  }
  place();
  const stop = dragOffsets.subscribe(place);
  return () => {
    stop();
    block.style.translate = '';
  };
}

export const ElementBlock = memo(function ElementBlock(props: ElementBlockProps) {
  const { element, trackId, asset, zoomLevel, isLocked, isSelected, isDragged, isTrimmed } = props;
  const view = useTimelineView();
  const block = useRef<HTMLDivElement>(null);
  useLayoutEffect(
    () => (isDragged && block.current ? followDrag(block.current, element.id) : undefined),
    [isDragged, element.id],
  );

  const ref = { trackId, elementId: element.id };
  const trackType = TRACK_TYPE_BY_ELEMENT_TYPE[element.type];
  const { left, width } = blockSpan(element, zoomLevel);
  useLayoutEffect(() => {
    const tellIfPassed = () => block.current?.toggleAttribute('data-passed', left < view.scrollLeft);
    tellIfPassed();
    return view.onScroll(tellIfPassed);
  }, [view, left]);
  const isDetailed = width >= MIN_DETAILED_WIDTH_PX;
  const hasHandles = !isLocked && (isDetailed || isTrimmed || (isSelected && width >= MIN_TRIMMED_WIDTH_PX));
  const isStretched = props.isZooming && width <= MAX_STRETCHED_WIDTH_PX;
  const isWaiting = element.waiting?.isOff;
  const visible = { left: props.visibleLeft, right: props.visibleRight };
  return (
    <div
      ref={block}
      className={styles.block}
      style={{ left, width, height: getTrackHeight(trackType) }}
      data-element-id={element.id}
      data-tone={isMediaBacked(element) && !asset ? 'missing' : trackType}
      data-dragged={isDragged || undefined}
      data-trimmed={isTrimmed || undefined}
      data-drop-target={props.isDropTarget || undefined}
      data-waiting={isWaiting || undefined}
      data-nameless={width < MIN_NAMED_WIDTH_PX || undefined}
    >
      {/* biome-ignore lint/a11y/useSemanticElements: it holds a button of its own */}
      <div
        role="button"
        tabIndex={-1}
        aria-label={element.name}
        aria-pressed={isSelected}
        className={styles.body}
        data-faded={props.isDropTarget || (element.type !== 'audio' && element.hidden) || undefined}
        title={isWaiting ? WAITING_HINT : undefined}
        onMouseDown={event => (isLocked ? event.stopPropagation() : pressElement(view, event, ref))}
      >
        {isDetailed && (
          <ElementContent
            element={element}
            trackId={trackId}
            asset={asset}
            zoomLevel={zoomLevel}
            visible={visible}
            isStretched={isStretched}
          />
        )}
      </div>
      {isDetailed && element.type === 'audio' && (
        <ClipSoundLines element={element} trackId={trackId} zoomLevel={zoomLevel} isLocked={isLocked} />
      )}
      {hasHandles &&
        (['left', 'right'] as const).map(side => (
          <button
            key={side}
            type="button"
            tabIndex={-1}
            aria-label={`${side === 'left' ? '左' : '右'}侧调整手柄`}
            className={styles.trimHandle}
            data-side={side}
            onMouseDown={event => pressTrimHandle(view, event, ref, side)}
          />
        ))}
      {element.animations && (
        <ElementKeyframes
          element={element}
          trackId={trackId}
          zoomLevel={zoomLevel}
          isSelected={isSelected}
          isLocked={isLocked}
        />
      )}
    </div>
  );
});
