import type { SceneTracks } from '../../model/tracks';
import { Command } from './Command';

export interface TracksChange {
  before: SceneTracks;
  after: SceneTracks;
}

export class ReplaceTracksCommand extends Command {
  constructor(private readonly change: TracksChange) {
    super();
  }

  execute(): void {
    this.editor.timeline.updateTracks(this.change.after);
  }

  undo(): void {
    this.editor.timeline.updateTracks(this.change.before);
  }
}
