import type { EditorCore } from '../EditorCore';

/** The sound of the timeline while it plays. */
export class AudioManager {
  constructor(protected readonly editor: EditorCore) {}
}
