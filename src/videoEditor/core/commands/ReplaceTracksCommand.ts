import type { SceneTracks } from '../../model/tracks';
import { Command } from './Command';

export interface TracksChange {
  before: SceneTracks;
  after: SceneTracks;
}

export class ReplaceTracksCommand extends Command<TracksChange> {
  execute(): void {
    this.editor.timeline.updateTracks(this.input.after);
  }

  undo(): void {
    this.editor.timeline.updateTracks(this.input.before);
  }
}
