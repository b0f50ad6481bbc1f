import type { RootNode } from '../../render/tree/nodes';
import type { EditorCore } from '../EditorCore';
import { Notifier } from '../notifier';

export class RendererManager extends Notifier {
  private degraded = false;
  private renderTree: RootNode | null = null;

  constructor(protected readonly editor: EditorCore) {
    super();
  }

  /** The tree that the preview draws. */
  getRenderTree(): RootNode | null {
    return this.renderTree;
  }

  setRenderTree({ renderTree }: { renderTree: RootNode | null }): void {
    this.renderTree = renderTree;
    this.notify();
  }

  /** Without WebGL2. Frames are then composed in 2D, and the cards of effects are drawn without their passes. */
  get isDegraded(): boolean {
    return this.degraded;
  }

  setDegraded(isDegraded: boolean): void {
    if (isDegraded === this.degraded) return;
    this.degraded = isDegraded;
    this.notify();
  }
}
