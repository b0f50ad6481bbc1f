import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { isComposingKey } from '@/kit/keys';
import { useEditor } from '../../../core/hooks/useEditor';
import { usePlayheadTime } from '../../../core/hooks/usePlayheadTime';
import { readTextParam } from '../../../model/params';
import { getTextMeasureContext, layoutTextElement } from '../../../text/measureText';
import { readTextParams } from '../../../text/readText';
import { textBackgroundRect, textBlockRect } from '../../../text/textRects';
import { usePreviewViewport } from '../../viewport/usePreviewViewport';
import styles from '../edit.module.css';
import { localTimeOf, transformAt } from '../shownElements';
import type { EditedText } from '../usePreviewInteraction';

function focusAndSelect(box: HTMLTextAreaElement | null) {
  box?.focus({ preventScroll: true });
  box?.select();
}

/** Only its caret and selection are seen: the letters are those of the frame beneath. All typing is one step. */
export function InlineTextEditor({ trackId, elementId, element, onEnd }: EditedText & { onEnd(): void }) {
  const { timeline, playback } = useEditor();
  const canvasHeight = useEditor(({ project }) => project.getActive().settings.canvasSize.height);
  const viewport = usePreviewViewport();
  const time = usePlayheadTime();
  const original = readTextParams({ element }).content;
  const [content, setContent] = useState(original);
  const previewed = useRef<string | null>(null);

  function type(text: string) {
    setContent(text);
    previewed.current = text;
    timeline.previewElements({
      updates: [{ trackId, elementId, updates: { params: { ...element.params, content: text } } }],
    });
  }

  /** A text can't be empty, so one that was emptied stays as it was. */
  function commit() {
    const text = previewed.current;
    previewed.current = null;
    if (text?.trim() && text !== original) timeline.commitPreview();
    else if (text !== null) timeline.discardPreview();
  }
  function end() {
    commit();
    onEnd();
  }

  const endOnPlay = useEffectEvent(end);
  const commitOnUnmount = useEffectEvent(commit);
  useEffect(() => {
    let wasPlaying = playback.getIsPlaying();
    const stop = playback.subscribe(() => {
      const hasStarted = playback.getIsPlaying() && !wasPlaying;
      wasPlaying = playback.getIsPlaying();
      if (hasStarted) endOnPlay();
    });
    return () => {
      stop();
      commitOnUnmount();
    };
  }, [playback]);

  const { position, scaleX, scaleY, rotate } = transformAt(element, time);
  const layout = layoutTextElement({
    element: { ...element, params: { ...element.params, content } },
    canvasHeight,
    localTime: localTimeOf(element, time),
    ctx: getTextMeasureContext(),
  });
  const block = textBlockRect(layout);
  const backed = textBackgroundRect({ ...layout, background: layout.resolvedBackground }) ?? block;
  const padding = {
    x: Math.max(0, backed.width - block.width) / 2,
    y: Math.max(0, backed.height - block.height) / 2,
  };
  const anchor = viewport.positionToOverlay(position);
  const scale = viewport.getDisplayScale();

  return (
    <textarea
      ref={focusAndSelect}
      className={styles.text}
      aria-label="编辑文字"
      wrap="off"
      spellCheck={false}
      value={content}
      // In canvas pixels around the text's anchor, which the transform takes to the screen.
      style={{
        left: anchor.x,
        top: anchor.y,
        width: Math.ceil(block.width) + 1,
        height: block.height,
        padding: `${padding.y}px ${padding.x}px`,
        transform: `scale(${scaleX * scale}, ${scaleY * scale}) rotate(${rotate}deg) translate(${block.left - padding.x}px, ${block.top - padding.y}px)`,
        font: layout.fontString.replace(`${layout.scaledFontSize}px`, `$&/${layout.lineHeightPx}px`),
        letterSpacing: layout.letterSpacing,
        textAlign: layout.textAlign,
        caretColor: readTextParam(element.params, 'color', '#ffffff'),
        outlineWidth: 1.5 / Math.abs(scaleX * scale),
      }}
      onChange={({ target }) => type(target.value)}
      onBlur={end}
      onContextMenu={event => event.stopPropagation()}
      onKeyDown={event => {
        if (event.key !== 'Escape' || isComposingKey(event)) return;
        event.preventDefault();
        end();
      }}
    />
  );
}
