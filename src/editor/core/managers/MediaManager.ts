import type { MediaAsset } from '../../model/media';
import type { EditorCore } from '../EditorCore';
import { Notifier } from '../notifier';

/** The open project's media, in the order of their import. */
export class MediaManager extends Notifier {
  private assets: MediaAsset[] = [];

  constructor(protected readonly editor: EditorCore) {
    super();
  }

  getAssets(): MediaAsset[] {
    return this.assets;
  }

  getAsset({ id }: { id: string }): MediaAsset | undefined {
    return this.assets.find(asset => asset.id === id);
  }

  setAssets({ assets }: { assets: MediaAsset[] }): void {
    this.assets = assets;
    this.notify();
  }
}
