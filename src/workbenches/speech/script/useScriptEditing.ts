import { type RefObject, useImperativeHandle, useMemo, useRef } from 'react';
import { findChange } from '@/common/textChange';
import { placePromptCaret } from '@/console/prompt/editor/mirror';
import { replaceRange, type TextRange } from '@/console/prompt/text/edits';
import { timeSpanText } from '@/console/prompt/text/timeSpans';
import type { PromptToken, TimeSpan } from '@/console/prompt/text/tokens';
import { findMentionTrigger } from '@/console/prompt/text/triggers';
import { tellLeftOut } from '@/kit/controls/limitedText';
import { toast } from '@/kit/dialogs/toast';
import {
  citedVoices,
  countScriptChars,
  fitInsertion,
  fitsLimit,
  plainScript,
  tokenizeScript,
  voiceMention,
} from './plainScript';
import type { ScriptEditorProps } from './ScriptEditor';
import { useRememberedSelection } from './useRememberedSelection';

/** The page's hold on the script: it edits where the user is, or was. */
export interface ScriptHandle {
  /** Whether an at sign before the caret has called for a voice, and has none yet. */
  isCalling(): boolean;
  /** Puts the voice's chip in the place of such a sign, else behind the selection. */
  insertVoice(voice: { id: string; name: string }): void;
  /** Takes out all chips of the voice. */
  removeChips(voiceId: string): void;
  /** Inserts as much of a text as the limit leaves room for. */
  insertText(text: string): void;
  /** Inserts a tag whole or not at all: half of one breaks the speech. Answers whether there was room. */
  insertTag(tag: string): boolean;
  /** Replaces the whole script. */
  apply(script: string): void;
}

/** The edits of a script: by hand, by its chips, and by the page around the editor. */
export function useScriptEditing(
  props: ScriptEditorProps,
  boxRef: RefObject<HTMLElement | null>,
  inputRef: RefObject<HTMLTextAreaElement | null>,
) {
  const { value, onChange, max, mentions, timeSpans = false } = props;
  const tokens = useMemo(() => tokenizeScript(value, timeSpans, mentions), [value, timeSpans, mentions]);
  const selection = useRememberedSelection(boxRef, value, props.onSelect);
  /** Where the at sign stands that has called for the voice picker. */
  const callAt = useRef<number>(undefined);
  const count = countScriptChars(plainScript(value, mentions));
  // A script that came too long can be shortened, and gets no longer.
  const limit = { max: Math.max(max, count), mentions };

  const isCalling = (caret = selection.read().end) =>
    callAt.current === caret - 1 && /[@＠]/.test(value[caret - 1] ?? '');

  function change(script: string, caret: number) {
    selection.placeAt(script, caret);
    onChange(script);
    // Who empties the script, or writes something over its chips, wants another text, and the same voice.
    const isEmptied = !script.trim() && plainScript(value).trim() !== '';
    if (!props.onChipRemoved || isEmptied || findChange(value, script).inserted) return;
    const cited = new Set(citedVoices(script));
    for (const id of citedVoices(value)) if (!cited.has(id)) props.onChipRemoved(id);
  }

  /** Puts a text in the place of the range, and the caret behind it. */
  function replace(range: TextRange, text: string) {
    const { value: script, cursorPosition } = replaceRange(value, range, text);
    placePromptCaret(inputRef.current, cursorPosition);
    change(script, cursorPosition);
  }

  /** As much of the text as there is room for. */
  function insertFitting(range: TextRange, text: string) {
    const fitting = fitInsertion(value.slice(0, range.start), text, value.slice(range.end), limit);
    tellLeftOut(text, fitting, max);
    replace(range, fitting);
  }

  function insertWhole(text: string, range = selection.read()): boolean {
    const fits = fitsLimit(replaceRange(value, range, text).value, limit);
    if (fits) replace(range, text);
    else toast.warning(`最多 ${max} 字，无法再插入`);
    return fits;
  }

  function type(typed: string, caret: number) {
    callAt.current = undefined;
    if (!fitsLimit(typed, limit)) {
      const { start, end, inserted } = findChange(value, typed);
      return insertFitting({ start, end }, inserted);
    }
    change(typed, caret);
    const trigger = findMentionTrigger(typed, caret);
    if (trigger?.filter !== '' || !props.onOpenVoicePicker) return;
    // An at sign that the caret only came back to has been answered.
    if (!findChange(value, typed).inserted) return;
    callAt.current = trigger.start;
    props.onOpenVoicePicker();
  }

  function move(token: PromptToken | undefined, offset: number) {
    if (!token || (offset >= token.start && offset <= token.end)) return;
    const rest = replaceRange(value, token, '').value;
    const at = offset > token.start ? offset - token.text.length : offset;
    const moved = replaceRange(rest, { start: at, end: at }, token.text);
    placePromptCaret(inputRef.current, moved.cursorPosition);
    change(moved.value, moved.cursorPosition);
  }

  useImperativeHandle(
    props.ref,
    (): ScriptHandle => ({
      isCalling: () => isCalling(),
      insertVoice(voice) {
        const { end } = selection.read();
        const start = isCalling(end) ? end - 1 : end;
        callAt.current = undefined;
        insertWhole(voiceMention(voice), { start, end });
      },
      removeChips(voiceId) {
        const kept = tokens.filter(({ mentionAssetId }) => mentionAssetId !== voiceId);
        if (kept.length < tokens.length) onChange(kept.map(({ text }) => text).join(''));
      },
      insertText(text) {
        if (text) insertFitting(selection.read(), text);
      },
      insertTag: tag => insertWhole(tag),
      apply: onChange,
    }),
  );

  return {
    tokens,
    count,
    insertWhole,
    handlers: {
      onPromptChange: type,
      onMentionRemove: (token: PromptToken) => replace(token, ''),
      onMentionReorder: (index: number, offset: number) =>
        move(tokens.filter(({ isMention }) => isMention)[index], offset),
      onTimeSpanMove: move,
      onTimeSpanChange: (token: PromptToken, span: TimeSpan) =>
        onChange(replaceRange(value, token, timeSpanText(span)).value),
    },
  };
}
