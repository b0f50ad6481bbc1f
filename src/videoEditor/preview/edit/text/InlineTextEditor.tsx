import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { isComposingKey, takeFocus } from '@/kit/keys';
import type { Command } from '../../../core/commands/Command';
import { useEditor } from '../../../core/hooks/useEditor';
import { usePlayheadTime } from '../../../core/hooks/usePlayheadTime';
import { readTextParam } from '../../../model/params';
import { elementLocalTime } from '../../../model/time';
import { flowText, placeAfter, readWords, retype } from '../../../panels/captions/flowText';
import { getTextMeasureContext, layoutTextElement } from '../../../text/measureText';
import { readTextParams } from '../../../text/readText';
import { textBackgroundRect, textBlockRect } from '../../../text/textRects';
import { UpdateElementsCommand } from '../../../timeline/edits/updateElements';
import { usePreviewViewport } from '../../viewport/usePreviewViewport';
import styles from '../edit.module.css';
import { transformAt } from '../shownElements';
import type { EditedText } from '../usePreviewInteraction';

/** Shows only a caret and a selection: the letters are those of the frame beneath. All typing is one step. */
export function InlineTextEditor({ trackId, elementId, element, onEnd }: EditedText & { onEnd(): void }) {
  const { command, timeline, playback } = useEditor();
  const canvasSize = useEditor(({ project }) => project.getActive().settings.canvasSize);
  const viewport = usePreviewViewport();
  const time = usePlayheadTime();
  const [{ words, params }, setText] = useState(() => ({
    words: readWords(element, canvasSize),
    params: element.params,
  }));
  const shown = readTextParams({ element: { params } }).content;
  /** An input method would lose the letters that it still asks about, if their line were broken. */
  const [composed, setComposed] = useState<string>();
  const content = composed ?? shown;
  const field = useRef<HTMLTextAreaElement>(null);
  const caret = useRef<number>(undefined);
  const typed = useRef<Command>(undefined);

  /** A text can't be empty, so one that was emptied only looks so, and stays as it was. */
  function type(text: string) {
    const next = retype({ shown, words }, text);
    const flowed = flowText(element, { ...element.params, content: next, words: next }, canvasSize);
    caret.current = placeAfter(
      text.slice(0, field.current?.selectionStart),
      readTextParams({ element: { params: flowed } }).content,
    );
    setText({ words: next, params: flowed });
    command.takeBack(typed.current);
    timeline.discardPreview();
    const update = { trackId, elementId, patch: { params: flowed } };
    if (text.trim())
      typed.current = command.execute({ command: new UpdateElementsCommand({ updates: [update] }) });
    else timeline.previewElements({ updates: [{ trackId, elementId, updates: { params: flowed } }] });
  }

  // A value that the page changes leaves the caret at its end.
  useLayoutEffect(() => {
    if (caret.current !== undefined) field.current?.setSelectionRange(caret.current, caret.current);
    caret.current = undefined;
  });

  useEffect(() => takeFocus(field.current), []);

  const endOnPlay = useEffectEvent(onEnd);
  useEffect(() => {
    let wasPlaying = playback.getIsPlaying();
    const stop = playback.subscribe(() => {
      const hasStarted = playback.getIsPlaying() && !wasPlaying;
      wasPlaying = playback.getIsPlaying();
      if (hasStarted) endOnPlay();
    });
    return () => {
      stop();
      timeline.discardPreview();
    };
  }, [playback, timeline]);

  const { position, scaleX, scaleY, rotate } = transformAt({ ...element, params }, time);
  const layout = layoutTextElement({
    element: { ...element, params: { ...params, content } },
    canvasHeight: canvasSize.height,
    localTime: elementLocalTime({ element, time }),
    ctx: getTextMeasureContext(),
  });
  const block = textBlockRect(layout);
  const backed = textBackgroundRect({ ...layout, background: layout.resolvedBackground }) ?? block;
  const padding = {
    x: Math.max(0, backed.width - block.width) / 2,
    y: Math.max(0, backed.height - block.height) / 2,
  };
  const anchor = viewport.positionToOverlay(position);
  // The box is laid out at the size at which it is seen: scaled down by a transform, its caret would fade away.
  const largest = Math.max(Math.abs(scaleX), Math.abs(scaleY)) || 1;
  const onScreen = (length: number) => length * largest * viewport.getDisplayScale();

  return (
    <textarea
      ref={field}
      className={styles.text}
      aria-label="编辑文字"
      wrap="off"
      spellCheck={false}
      value={content}
      style={{
        left: anchor.x,
        top: anchor.y,
        width: Math.ceil(onScreen(block.width)) + 1,
        height: onScreen(block.height),
        padding: `${onScreen(padding.y)}px ${onScreen(padding.x)}px`,
        transform: `scale(${scaleX / largest}, ${scaleY / largest}) rotate(${rotate}deg) translate(${onScreen(block.left - padding.x)}px, ${onScreen(block.top - padding.y)}px)`,
        font: layout.fontString.replace(
          `${layout.scaledFontSize}px`,
          `${onScreen(layout.scaledFontSize)}px/${onScreen(layout.lineHeightPx)}px`,
        ),
        letterSpacing: onScreen(layout.letterSpacing),
        textAlign: layout.textAlign,
        caretColor: readTextParam(element.params, 'color', '#ffffff'),
      }}
      onChange={({ target, nativeEvent }) => {
        if ('isComposing' in nativeEvent && nativeEvent.isComposing) setComposed(target.value);
        else type(target.value);
      }}
      onCompositionEnd={({ currentTarget }) => {
        setComposed(undefined);
        type(currentTarget.value);
      }}
      onBlur={onEnd}
      onContextMenu={event => event.stopPropagation()}
      onKeyDown={event => {
        if (event.key !== 'Escape' || isComposingKey(event)) return;
        event.preventDefault();
        onEnd();
      }}
    />
  );
}
