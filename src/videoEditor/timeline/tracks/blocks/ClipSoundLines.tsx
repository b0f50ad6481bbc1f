import { type MouseEvent, useState } from 'react';
import { createPortal } from 'react-dom';
import { hasPropertyKeyframes } from '../../../animation/readKeyframes';
import { withoutUnseenKeyframes } from '../../../animation/unseenKeyframes';
import type { AudioElement, ElementPatch } from '../../../model/elements';
import { buildFadePatch, elementFades, elementVolumeDb, type FadeSide } from '../../../model/sound';
import { TICKS_PER_SECOND } from '../../../model/time';
import { formatNumber } from '../../../params/formatNumber';
import { followPointer, hasTravelled, type Pointer } from '../../view/followPointer';
import { getTrackHeight } from '../../view/rows';
import { timeToPixels } from '../../view/scale';
import { useTimelineView } from '../../view/viewContext';
import { isAdditive, pressElement } from '../gestures/elementDrag';
import styles from './blocks.module.css';
import { limitFade, volumeDbFromLinePercent, volumeDbToLinePercent } from './soundLines';

const POINTER_LABEL_OFFSET_PX = 14;
/** How far a hand that pulls the volume may leave the clip, as a share of its height. On the next row it has taken the clip. */
const OVERSHOOT_PERCENT = 40;
const FADE_NAMES = { fadeIn: '淡入', fadeOut: '淡出' };

interface ClipSoundLinesProps {
  element: AudioElement;
  trackId: string;
  zoomLevel: number;
  isLocked: boolean;
}

/** `isMove` where the hand has grabbed the clip itself, to take it elsewhere. */
type Reading = (pointer: Pointer) => {
  updates: ElementPatch;
  isChange: boolean;
  text: string;
  isMove?: boolean;
};

/** The volume line and the two fade ramps of a sound clip, each with its grip. */
export function ClipSoundLines({ element: stored, trackId, zoomLevel, isLocked }: ClipSoundLinesProps) {
  const view = useTimelineView();
  const element = withoutUnseenKeyframes(stored, 'volume');
  const { animations } = element;
  const [label, setLabel] = useState<{ text: string; left: number; top: number } | null>(null);
  // A clip may have been trimmed to less than its fades.
  const { fadeIn, fadeOut } = elementFades(element);
  const fades = { fadeIn: Math.min(fadeIn, element.duration), fadeOut: Math.min(fadeOut, element.duration) };
  const volume = elementVolumeDb(element);
  const linePercent = volumeDbToLinePercent(volume);
  // With keyframes the stored volume isn't heard.
  const hasLine = !hasPropertyKeyframes({ animations, propertyPath: 'volume' });

  function drag(event: MouseEvent, cursor: string, read: Reading) {
    if (event.button !== 0) return;
    event.stopPropagation();
    const { timeline, selection } = view.editor;
    const ref = { trackId, elementId: element.id };
    // With a key, the clip is chosen along with others.
    if (isAdditive(event)) return void pressElement(view, event, ref);
    const selected = selection.getSelectedElements();
    let hasChanged = false;
    const showLabel = (text: string, { clientX, clientY }: Pointer) =>
      setLabel({ text, left: clientX + POINTER_LABEL_OFFSET_PX, top: clientY - POINTER_LABEL_OFFSET_PX });
    selection.setSelectedElements({ elements: [ref] });
    followPointer({
      view,
      cursor,
      press: event,
      threshold: false,
      onMove(pointer) {
        const { updates, isChange, text, isMove } = read(pointer);
        if (isMove) {
          selection.setSelectedElements({ elements: selected });
          return pressElement(view, event, ref)?.(pointer);
        }
        hasChanged = isChange;
        timeline.previewElements({ updates: [{ ...ref, updates }] });
        showLabel(text, pointer);
      },
      onEnd: () => setLabel(null),
      onCancel: () => timeline.discardPreview(),
      onRelease: () => (hasChanged ? timeline.commitPreview() : timeline.discardPreview()),
    });
    showLabel(read(event).text, event);
  }

  // Both drags count the pointer's travel, so that a press beside a grip's middle changes nothing.
  function dragVolume(event: MouseEvent) {
    let isPull = false;
    drag(event, 'ns-resize', pointer => {
      const [right, down] = [pointer.clientX - event.clientX, pointer.clientY - event.clientY];
      const percent = linePercent + (down / getTrackHeight('audio')) * 100;
      // Only up and down within the clip is for its volume. Who goes elsewhere has taken the clip itself.
      isPull ||= hasTravelled(event, pointer) && Math.abs(down) >= Math.abs(right);
      const isOutside = percent < -OVERSHOOT_PERCENT || percent > 100 + OVERSHOOT_PERCENT;
      const isMove = isPull ? isOutside : hasTravelled(event, pointer);
      const db = down === 0 ? volume : volumeDbFromLinePercent(percent);
      const text = `${formatNumber({ value: db, fractionDigits: 1 })} dB`;
      const params = { ...element.params, volume: db };
      return { updates: { params, animations }, isChange: db !== volume, text, isMove };
    });
  }

  function dragFade(event: MouseEvent, side: FadeSide) {
    const pressTime = view.timeFromRulerX(event.clientX);
    const [direction, otherFade] = side === 'fadeIn' ? [1, fades.fadeOut] : [-1, fades.fadeIn];
    drag(event, 'ew-resize', ({ clientX }) => {
      const fade = fades[side] + direction * (view.timeFromRulerX(clientX) - pressTime);
      const duration = limitFade({ fade, otherFade, duration: element.duration, fps: view.fps });
      const text = `${FADE_NAMES[side]} ${(duration / TICKS_PER_SECOND).toFixed(2)} 秒`;
      return { updates: buildFadePatch(side, duration), isChange: duration !== fades[side], text };
    });
  }

  const top = `${linePercent}%`;
  return (
    <div className={styles.soundLines} data-active={label ? '' : undefined}>
      {hasLine && (
        <div
          role="none"
          title="拖动以调整片段音量"
          inert={isLocked}
          className={styles.volumeLine}
          style={{ top }}
          onMouseDown={dragVolume}
        />
      )}
      {(['fadeIn', 'fadeOut'] as const).map(side => {
        const width = timeToPixels(fades[side], zoomLevel);
        return (
          <div key={side} className={styles.fade} data-side={side} style={{ top, width }}>
            {width > 0 && (
              <svg viewBox="0 0 1 1" preserveAspectRatio="none" aria-hidden>
                <path d="M0 1V0H1Z" />
                <line x1="0" y1="1" x2="1" y2="0" />
              </svg>
            )}
            {!isLocked && (
              <div
                role="none"
                title={`拖动以调整${FADE_NAMES[side]}时长`}
                className={styles.fadeHandle}
                onMouseDown={event => dragFade(event, side)}
              />
            )}
          </div>
        );
      })}
      {label &&
        createPortal(
          <output className={styles.pointerLabel} style={{ left: label.left, top: label.top }}>
            {label.text}
          </output>,
          document.body,
        )}
    </div>
  );
}
