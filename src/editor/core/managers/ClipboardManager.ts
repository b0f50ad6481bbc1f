import type { ClipboardEntry } from '../../model/clipboard';
import type { EditorCore } from '../EditorCore';
import { Notifier } from '../notifier';

/** What was copied within the editor. It never reaches the system's clipboard. */
export class ClipboardManager extends Notifier {
  private entry: ClipboardEntry | null = null;

  constructor(protected readonly editor: EditorCore) {
    super();
  }

  getEntry(): ClipboardEntry | null {
    return this.entry;
  }

  hasEntry(): boolean {
    return this.entry !== null;
  }

  clear(): void {
    this.entry = null;
    this.notify();
  }
}
