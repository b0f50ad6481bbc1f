import type { EditorCore } from '../EditorCore';

/** Knows whether the open project has changes that aren't stored. */
export class SaveManager {
  private readonly editor: EditorCore;
  private hasPendingSave = false;
  private subscriptions: (() => void)[] = [];

  constructor({ editor }: { editor: EditorCore }) {
    this.editor = editor;
  }

  start(): void {
    if (this.subscriptions.length > 0) return;
    const { scenes, timeline } = this.editor;
    this.subscriptions = [scenes, timeline].map(manager => manager.subscribe(() => this.markDirty()));
  }

  stop(): void {
    for (const unsubscribe of this.subscriptions.splice(0)) unsubscribe();
  }

  markDirty(): void {
    this.hasPendingSave = true;
  }

  getIsDirty(): boolean {
    return this.hasPendingSave;
  }
}
