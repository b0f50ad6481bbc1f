import { TracksCommand, type TracksEdit } from '../../core/commands/TracksCommand';
import type { ElementRef } from '../../model/elements';
import { selectOnly } from '../../model/selection';
import type { SceneTracks } from '../../model/tracks';
import { removeElements } from './elementRefs';

export class DeleteElementsCommand extends TracksCommand {
  constructor(private readonly input: { elements: readonly ElementRef[] }) {
    super();
  }

  protected edit(tracks: SceneTracks): TracksEdit {
    return {
      tracks: removeElements({ tracks, ...this.input }),
      selection: selectOnly([]),
      collapseEmptyMain: true,
    };
  }
}
