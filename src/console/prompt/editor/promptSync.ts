import { $getRoot, $setSelection, type LexicalEditor, mergeRegister, PASTE_TAG } from 'lexical';
import { createLog } from '@/common/log';
import { followOffset } from '@/common/textChange';
import { replayTyping } from '../text/changes';
import { type PromptToken, tokenSignature } from '../text/tokens';
import { buildEditorContent, placeCaretAtOffset, readCaretOffset } from './content';
import { startLateWork } from './lateWork';
import { flushEvent, type MirrorRequests, takeMirrorRequests, writeMirror } from './mirror';

const log = createLog('InlinePromptEditor');

const rebuildTag = 'prompt-rebuild';

export interface HostPrompt {
  prompt: string;
  tokens: readonly PromptToken[];
}

interface SyncOptions {
  editor: LexicalEditor;
  root: HTMLElement;
  mirror: HTMLTextAreaElement;
  /** The prompt from which the editor was built. */
  initial: HostPrompt;
  /** The host hears of typed text only after it has been painted. */
  reportsLate?: boolean;
  onPromptChange(text: string, caret: number): void;
}

export interface PromptSync {
  /** Tells what the host holds now: the echo of an edit, or a change of its own. */
  receive(host: HostPrompt): void;
  stop(): void;
}

/**
 * Keeps the editor and its host in step. While an input method composes, nothing passes in either direction: a
 * rebuild would tear the word from under it, and half a word is no prompt.
 */
export function startPromptSync(options: SyncOptions): PromptSync {
  const { editor, root, mirror, initial, reportsLate, onPromptChange } = options;
  let host = initial;
  /** The prompt on which the editor and the host agreed last. */
  let agreed = { text: initial.prompt, signature: tokenSignature(initial.tokens) };
  /** Typed text that the host is about to hand back. It stays as typed, even where it now names an asset. */
  let awaitedEcho: string | undefined;
  /** Until the user is elsewhere. Then its chips show what it means. */
  let isAsTyped = false;
  let isHostWaiting = false;
  writeMirror(mirror, initial.prompt, initial.prompt.length);

  const readEditor = () => {
    const read = () => ({ text: $getRoot().getTextContent(), offset: readCaretOffset() });
    return editor.getEditorState().read(read);
  };
  const hasFocus = () => document.activeElement === root;

  function rebuild({ caret, shouldFocus, scrollTop = root.scrollTop }: MirrorRequests) {
    const at = caret ?? followOffset(agreed.text, host.prompt, mirror.selectionStart);
    agreed = { text: host.prompt, signature: tokenSignature(host.tokens) };
    isAsTyped = false;
    writeMirror(mirror, host.prompt, at);
    if (shouldFocus || caret !== undefined) root.focus({ preventScroll: true });
    const build = () => {
      buildEditorContent(host.tokens);
      if (hasFocus()) placeCaretAtOffset(at);
      else $setSelection(null);
    };
    editor.update(build, { tag: rebuildTag, discrete: true });
    root.scrollTop = scrollTop;
  }

  function receive(latest: HostPrompt) {
    host = latest;
    const signature = tokenSignature(host.tokens);
    if (host.prompt === awaitedEcho) {
      agreed = { text: host.prompt, signature };
      isAsTyped = true;
    }
    awaitedEcho = undefined;
    const differs =
      host.prompt !== agreed.text || signature !== agreed.signature || (isAsTyped && !hasFocus());
    isHostWaiting = differs && (editor.isComposing() || typing.isWaiting());
    if (!differs || isHostWaiting) return;
    try {
      rebuild(takeMirrorRequests(mirror));
    } catch (error) {
      log.error('Failed to apply external prompt.', error);
    }
  }

  /**
   * Reports the text to the host. Without `keepsContent`, the editor is rebuilt from the answer, and gets its chips.
   */
  function report(keepsContent: boolean) {
    const { text, offset = mirror.selectionStart } = readEditor();
    const caret = Math.min(offset, text.length);
    writeMirror(mirror, text, caret);
    const wasHostWaiting = isHostWaiting;
    isHostWaiting = false;
    if (text === agreed.text) {
      if (wasHostWaiting) receive(host);
      return;
    }
    // The user and the host have both changed the prompt meanwhile, and both changes are kept.
    const edit = wasHostWaiting
      ? replayTyping(agreed.text, text, host.prompt)
      : { value: text, cursorPosition: caret };
    awaitedEcho = keepsContent && !wasHostWaiting ? text : undefined;
    agreed = { text, signature: '' };
    takeMirrorRequests(mirror);
    onPromptChange(edit.value, edit.cursorPosition);
  }

  /** The host's prompt wins over whatever state the editor is in. */
  function recover() {
    try {
      rebuild({ shouldFocus: false });
    } catch (error) {
      log.error('Failed to recover editor state.', error);
    }
  }

  function flush() {
    // Losing the focus makes the input method leave its word as it stands.
    if (editor.isComposing()) root.blur();
    editor.read(() => {});
    report(true);
  }

  function takeFocusFromMirror() {
    const caret = mirror.selectionStart;
    root.focus({ preventScroll: true });
    editor.update(() => placeCaretAtOffset(caret), { discrete: true });
  }

  function reportUpdate(keepsContent: boolean) {
    try {
      report(keepsContent);
    } catch (error) {
      log.error('Failed to handle editor update.', error);
      requestAnimationFrame(recover);
    }
  }
  const typing = startLateWork(() => editor.isComposing() || reportUpdate(true));

  mirror.addEventListener('focus', takeFocusFromMirror);
  mirror.addEventListener(flushEvent, flush);
  const stop = mergeRegister(
    editor.registerUpdateListener(({ tags, dirtyLeaves }) => {
      if (tags.has(rebuildTag) || editor.isComposing()) return;
      const isPasted = tags.has(PASTE_TAG);
      if (reportsLate && dirtyLeaves.size > 0 && !isPasted) typing.request();
      // A report that waits will read the latest caret.
      else if (isPasted || !typing.isWaiting()) reportUpdate(!isPasted);
    }),
    typing.stop,
    () => mirror.removeEventListener('focus', takeFocusFromMirror),
    () => mirror.removeEventListener(flushEvent, flush),
    // An editor that goes away in the middle of a word leaves that word with the host.
    () => editor.isComposing() && report(true),
  );
  return { receive, stop };
}
