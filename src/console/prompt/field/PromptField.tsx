/*
 * Joins the rich editor, the two pickers and the context menu into one field whose text belongs to
 * the host. Typed text goes to the host first and is then searched for a sign that opens a picker.
 * Changes made by picks, chips and the menu are computed from the current `prompt` and pass
 * through `edit`, which closes the picker and sees to the caret. The open picker is described by
 * `call`, whose `start` and `end` bound the text that a pick replaces.
 */
import { type KeyboardEvent, type MouseEvent, useRef, useState } from 'react';
import { boundMentionText } from '@/canvas/model/mentions/parseMentions';
import { MentionPicker, type MentionPickerProps } from '@/canvas/view/mentions/MentionPicker';
import type { MentionCanvasItem, PickerAsset } from '@/canvas/view/mentions/records';
import { unnamedAsset } from '@/generation/shots/storyboard';
import { CommandPicker } from '../commands/CommandPicker';
import type { PickerCommand } from '../commands/commands';
import { readSelectionOffsets } from '../editor/caret';
import { focusPromptAt, placePromptCaret } from '../editor/mirror';
import { PromptRichEditor, type PromptRichEditorProps } from '../editor/PromptRichEditor';
import {
  movePromptToken,
  type PromptEdit,
  removePromptToken,
  removeSlashCommand,
  replaceRange,
} from '../text/edits';
import type { PromptToken } from '../text/tokens';
import { findMentionTrigger, findSlashTrigger } from '../text/triggers';
import { useMentionChips } from './mentionChips';
import { type MenuCall, PromptContextMenu } from './PromptContextMenu';
import { usePickerCall } from './usePickerCall';

/**
 * The key tells the two apart: `mention` looks for `asset` in the pick.
 */
export type MentionPick<Asset = PickerAsset, Item = MentionCanvasItem> = { asset: Asset } | { item: Item };

export interface FieldMentions<Asset, Item>
  extends Pick<
    MentionPickerProps<Asset, Item>,
    'assets' | 'canvasItems' | 'canvasBadge' | 'emptyText' | 'emptyHint'
  > {
  /** The assets that the picker offers; all by default. */
  pickerAssets?: readonly Asset[];
  /** Tells whether the typed text opens the picker. */
  findTrigger?: typeof findMentionTrigger;
  /** Asked before a pick enters the prompt. False refuses it. */
  onPick?(pick: MentionPick<Asset, Item>, replaced: PromptToken | undefined): boolean;
  /** How a pick is written; bound to its id by default. */
  write?(name: string, id: string, alias?: string): string;
}

type EditorProps = Pick<
  PromptRichEditorProps,
  'prompt' | 'tokens' | 'label' | 'placeholder' | 'className' | 'contentClassName' | 'marks' | 'leadingChip'
>;

interface PromptFieldProps<Asset, Item, Command> extends EditorProps {
  inputRef?: PromptRichEditorProps['inputRef'];
  /** The items to mention. Left out, an at sign is only text. */
  mentions?: FieldMentions<Asset, Item>;
  /** The commands to offer. Left out, a slash is only text. */
  commands?: readonly Command[];
  singleLine?: boolean;
  onChange(prompt: string): void;
  onCommand?(command: Command): void;
  /** Enter; Shift+Enter then breaks the line. */
  onSubmit?(): void;
  /** Backspace with nothing before the caret, where the leading chip stands. */
  onRemoveLeading?(): void;
}

/**
 * One shared array, so that a field without mentions hands the same lists to its hooks on each
 * render.
 */
const none: readonly never[] = [];

/** The prompt editor with its pickers and all that can be done to its chips. Its host only keeps the text. */
export function PromptField<
  Asset extends PickerAsset,
  Item extends MentionCanvasItem,
  Command extends PickerCommand,
>(props: PromptFieldProps<Asset, Item, Command>) {
  const { prompt, tokens, mentions, commands, singleLine, onChange, onSubmit } = props;
  const ownRef = useRef<HTMLTextAreaElement>(null);
  const inputRef = props.inputRef ?? ownRef;
  const chips = useMentionChips(mentions?.assets ?? none, mentions?.canvasItems ?? none);
  const { call, open, close, select } = usePickerCall(prompt, inputRef);
  const [menu, setMenu] = useState<MenuCall>();

  // `prompt` is still the text from before this edit here, and the comparison of lengths below
  // relies on that. A line break becomes one blank, so the caret stays right for the changed text.
  function type(typed: string, caret: number) {
    const text = singleLine ? typed.replaceAll('\n', ' ') : typed;
    onChange(text);
    const command = commands && findSlashTrigger(text, caret);
    const mention = mentions && (mentions.findTrigger ?? findMentionTrigger)(text, caret);
    const trigger = command ?? mention;
    // Only typing the sign itself opens a picker. After Escape the user can write on, and Enter no longer picks.
    const typedFrom = Math.min(caret - 1, caret - (text.length - prompt.length));
    const isCalled = trigger && (trigger.start === call?.start || trigger.start >= typedFrom);
    if (isCalled) open({ ...trigger, kind: command ? 'command' : 'mention', prompt: text });
    else close();
  }

  // The wish for the caret must lie on the mirror before `onChange`, because the editor takes it
  // when the new prompt arrives. An unchanged value brings no new prompt, so there the focus is
  // set directly.
  function edit({ value, cursorPosition }: PromptEdit) {
    close();
    if (value === prompt) return focusPromptAt(inputRef.current, cursorPosition);
    placePromptCaret(inputRef.current, cursorPosition);
    onChange(value);
  }

  function mention(pick: MentionPick<Asset, Item>) {
    if (!call || !mentions) return;
    const replaced = tokens.find(token => token.isMention && token.start === call.start);
    // Only an explicit false refuses. Handing the same prompt to `edit` closes the picker and puts
    // the caret behind the typed text.
    if (mentions.onPick?.(pick, replaced) === false) return edit({ value: prompt, cursorPosition: call.end });
    const { name, id } = 'asset' in pick ? pick.asset : pick.item;
    // An at sign or a line break in the name would end the mention, and lay its hidden id bare.
    const written = name.replace(/[@＠\r\n]/g, '') || unnamedAsset;
    const text = (mentions.write ?? boundMentionText)(written, id, call.alias);
    const end = prompt[call.end] === ' ' ? call.end + 1 : call.end;
    edit(replaceRange(prompt, { start: call.start, end }, `${text} `));
  }

  // The picker starts out filtered by the present name, and the alias travels in the call so that
  // the new mention keeps it.
  function exchangeMention({ start, end, mentionName = '', mentionAlias }: PromptToken) {
    focusPromptAt(inputRef.current, end);
    const exchange = { exchanges: true, filter: mentionName, alias: mentionAlias };
    open({ kind: 'mention', prompt, start, end, ...exchange });
  }

  // The index counts mentions only, just as the drop handler of the chips does.
  function moveMention(index: number, offset: number) {
    const token = tokens.filter(({ isMention }) => isMention)[index];
    if (token) edit(movePromptToken(prompt, token, offset));
  }

  function onKeyDown(event: KeyboardEvent) {
    // A held Backspace that has just emptied the text stops there; the leading chip takes a fresh
    // press.
    const isAtStart = inputRef.current?.selectionStart === 0 && getSelection()?.isCollapsed;
    if (event.key === 'Backspace' && isAtStart && !event.repeat) props.onRemoveLeading?.();
    const submits = onSubmit && !event.shiftKey;
    // In a single line, Shift+Enter is swallowed without submitting. Where Enter submits, its
    // repeats are swallowed too, so holding it neither submits again nor breaks the line.
    if (event.key !== 'Enter' || !(submits || singleLine)) return;
    event.preventDefault();
    if (submits && !event.repeat) onSubmit();
  }

  function openMenu(event: MouseEvent) {
    event.preventDefault();
    event.stopPropagation();
    // Read now, before the menu takes the focus. Without a selection in the editor, the menu works
    // at the end of the prompt.
    const selection = readSelectionOffsets(event.currentTarget) ?? {
      start: prompt.length,
      end: prompt.length,
    };
    setMenu({ x: event.clientX, y: event.clientY, selection });
  }

  function closeMenu() {
    setMenu(undefined);
    // Focusing the mirror is enough: the editor listens for that and takes over both focus and
    // caret.
    inputRef.current?.focus({ preventScroll: true });
  }

  const remove = (token: PromptToken) => edit(removePromptToken(prompt, token));
  const picker = call && { ...call, onSelectedIndexChange: select, onClose: close };
  // A typed name may already count as a mention while its picker is open. An exchange is left out,
  // since there the mention is the one to be replaced.
  const typed =
    call && !call.exchanges ? tokens.find(token => token.isMention && token.start === call.start) : undefined;
  return (
    <>
      <PromptRichEditor
        {...props}
        {...chips}
        inputRef={inputRef}
        pickerOpen={call !== undefined}
        onPromptChange={type}
        onKeyDown={onKeyDown}
        onContextMenu={openMenu}
        onMentionClick={mentions && exchangeMention}
        onMentionRemove={remove}
        onCapsuleRemove={remove}
        onMentionReorder={moveMention}
      />
      {mentions && picker?.kind === 'mention' && (
        <MentionPicker
          {...mentions}
          {...picker}
          mentioned={typed?.mentionName}
          assets={mentions.pickerAssets ?? mentions.assets}
          onSelect={asset => mention({ asset })}
          onCanvasSelect={item => mention({ item })}
        />
      )}
      {commands && picker?.kind === 'command' && (
        <CommandPicker
          {...picker}
          commands={commands}
          onSelect={command => {
            // The host gets the prompt without the command's text before it hears of the command.
            edit(removeSlashCommand(prompt, picker));
            props.onCommand?.(command);
          }}
        />
      )}
      {menu && (
        <PromptContextMenu {...menu} prompt={prompt} marks={props.marks} onEdit={edit} onClose={closeMenu} />
      )}
    </>
  );
}
