import { KEPT_COPY_KEY, outdateClipboards } from '@/kit/writeClipboard';
import type { ClipboardEntry } from '../../model/clipboard';
import type { MediaTime } from '../../model/time';
import {
  type CopyContext,
  elementsClipboardHandler,
  keyframesClipboardHandler,
} from '../../timeline/clipboard/clipboardHandlers';
import type { EditorCore } from '../EditorCore';
import { Notifier } from '../notifier';

interface Copied {
  projectId?: string;
  entry: ClipboardEntry;
  isCutOut: boolean;
}

/** What was cut out is nowhere else until it is pasted, so it outlasts what is copied elsewhere. */
const CUT_OUT_KEY = 'lumaro.cutOut';

function readCopied(): Copied | null {
  try {
    const text = sessionStorage.getItem(CUT_OUT_KEY) ?? sessionStorage.getItem(KEPT_COPY_KEY);
    return JSON.parse(text ?? 'null');
  } catch {
    return null;
  }
}

function storeCopied(copied: Copied | null): void {
  try {
    // Decoded sound is fetched again.
    const text = JSON.stringify(copied, (key, value) => (key === 'buffer' ? undefined : value));
    sessionStorage.removeItem(CUT_OUT_KEY);
    sessionStorage.setItem(copied?.isCutOut ? CUT_OUT_KEY : KEPT_COPY_KEY, text);
  } catch {
    // In a full store it lasts until the editor is closed.
  }
}

/**
 * Keeps what was copied within the editor, for its project. The page ends when the editor is closed, and its history with
 * it, but what was cut out can still be pasted later. A copy never reaches the system's clipboard, but empties it.
 */
export class ClipboardManager extends Notifier {
  private copied = readCopied();

  constructor(private readonly editor: EditorCore) {
    super();
  }

  getEntry(): ClipboardEntry | null {
    const { copied } = this;
    return copied && copied.projectId === this.getProjectId() ? copied.entry : null;
  }

  hasEntry(): boolean {
    return this.getEntry() !== null;
  }

  clear(): void {
    if (this.copied) this.keep(null);
  }

  /** Something else was copied later, elsewhere. */
  outdate(): void {
    if (!this.copied?.isCutOut) this.clear();
  }

  /** Selected keyframes go before their elements. When nothing can be copied, the old entry stays. */
  copy({ isCutOut = false } = {}): boolean {
    const context = this.getContext();
    const handler = [keyframesClipboardHandler, elementsClipboardHandler].find(({ canCopy }) =>
      canCopy(context),
    );
    const entry = handler?.copy(context);
    if (!entry) return false;
    // A file that the system's clipboard gets from here on is newer.
    outdateClipboards();
    this.keep({ projectId: this.getProjectId(), entry, isCutOut });
    return true;
  }

  paste({ time = this.editor.playback.getCurrentTime() }: { time?: MediaTime } = {}): boolean {
    const entry = this.getEntry();
    if (!entry) return false;
    const context = { ...this.getContext(), time };
    const command =
      entry.type === 'elements'
        ? elementsClipboardHandler.paste({ entry, context })
        : keyframesClipboardHandler.paste({ entry, context });
    if (!command) return false;
    this.editor.command.execute({ command });
    if (this.copied?.isCutOut) this.keep({ ...this.copied, isCutOut: false });
    return true;
  }

  private keep(copied: Copied | null): void {
    this.copied = copied;
    storeCopied(copied);
    this.notify();
  }

  private getProjectId(): string | undefined {
    return this.editor.project.getActiveOrNull()?.metadata.id;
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
