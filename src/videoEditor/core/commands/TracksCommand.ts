import type { SceneTracks } from '../../model/tracks';
import { Command, type CommandResult } from './Command';
import type { TracksChange } from './ReplaceTracksCommand';

export interface TracksEdit extends CommandResult {
  tracks: SceneTracks;
}

/** A command that is a function from the active scene's tracks to new ones. Undo and redo come with it. */
export abstract class TracksCommand<Input = unknown> extends Command<Input> {
  private change?: TracksChange;
  private result?: CommandResult;

  /** Runs once, never on redo, so it may make fresh ids. Answers nothing when there is nothing to do. */
  protected abstract edit(tracks: SceneTracks): TracksEdit | undefined;

  execute(): CommandResult | undefined {
    const before = this.editor.scenes.getActiveSceneOrNull()?.tracks;
    const edit = before && this.edit(before);
    this.change = edit && edit.tracks !== before ? { before, after: edit.tracks } : undefined;
    this.result = edit && { selection: edit.selection, collapseEmptyMain: edit.collapseEmptyMain };
    return this.redo();
  }

  undo(): void {
    if (this.change) this.editor.timeline.updateTracks(this.change.before);
  }

  override redo(): CommandResult | undefined {
    if (this.change) this.editor.timeline.updateTracks(this.change.after);
    return this.result;
  }
}
