import { outdateClipboards } from '@/kit/writeClipboard';
import type { ClipboardEntry } from '../../model/clipboard';
import type { MediaTime } from '../../model/time';
import {
  type CopyContext,
  elementsClipboardHandler,
  keyframesClipboardHandler,
} from '../../timeline/clipboard/clipboardHandlers';
import type { EditorCore } from '../EditorCore';
import { Notifier } from '../notifier';

/** Keeps what was copied within the editor. A copy never reaches the system's clipboard, but empties it. */
export class ClipboardManager extends Notifier {
  private entry: ClipboardEntry | null = null;
  private hasEmptiedSystem = false;

  constructor(private readonly editor: EditorCore) {
    super();
  }

  getEntry(): ClipboardEntry | null {
    return this.entry;
  }

  hasEntry(): boolean {
    return this.entry !== null;
  }

  /** Whether words on the system's clipboard were copied after the entry, for which it was emptied. */
  isOlderThan(words: string): boolean {
    return this.hasEmptiedSystem && words.trim() !== '';
  }

  clear(): void {
    if (!this.entry) return;
    this.entry = null;
    this.notify();
  }

  /** Selected keyframes go before their elements. When nothing can be copied, the old entry stays. */
  copy(): boolean {
    const context = this.getContext();
    const handler = [keyframesClipboardHandler, elementsClipboardHandler].find(({ canCopy }) =>
      canCopy(context),
    );
    const entry = handler?.copy(context);
    if (!entry) return false;
    this.entry = entry;
    // What the system's clipboard gets from here on is newer.
    this.hasEmptiedSystem = false;
    void outdateClipboards().then(isEmptied => {
      this.hasEmptiedSystem = isEmptied;
    });
    this.notify();
    return true;
  }

  paste({ time = this.editor.playback.getCurrentTime() }: { time?: MediaTime } = {}): boolean {
    const { entry } = this;
    if (!entry) return false;
    const context = { ...this.getContext(), time };
    const command =
      entry.type === 'elements'
        ? elementsClipboardHandler.paste({ entry, context })
        : keyframesClipboardHandler.paste({ entry, context });
    if (command) this.editor.command.execute({ command });
    return command !== null;
  }

  private getContext(): CopyContext {
    const { editor } = this;
    return {
      editor,
      selectedElements: editor.selection.getSelectedElements(),
      selectedKeyframes: editor.selection.getSelectedKeyframes(),
    };
  }
}
