import type { EditorCore } from '../EditorCore';
import { Notifier } from '../notifier';

export class RendererManager extends Notifier {
  private degraded = false;

  constructor(protected readonly editor: EditorCore) {
    super();
  }

  /** Without a GPU, pictures are drawn without effect passes and mask feathering. */
  get isDegraded(): boolean {
    return this.degraded;
  }

  setDegraded(isDegraded: boolean): void {
    if (isDegraded === this.degraded) return;
    this.degraded = isDegraded;
    this.notify();
  }
}
