import { EDITOR_DEFAULTS } from '../../model/defaults';
import type { EditorProject, ProjectSettings, TimelineViewState } from '../../model/project';
import { UpdateProjectSettingsCommand } from '../commands/UpdateProjectSettingsCommand';
import type { EditorCore } from '../EditorCore';
import { Notifier } from '../notifier';

/** The open project, and all about it that is neither a scene nor a media asset. */
export class EditorProjectManager extends Notifier {
  private active: EditorProject | null = null;

  constructor(private readonly editor: EditorCore) {
    super();
  }

  getActiveOrNull(): EditorProject | null {
    return this.active;
  }

  getActive(): EditorProject {
    if (!this.active) throw new Error('No active project');
    return this.active;
  }

  setActiveProject({ project }: { project: EditorProject }): void {
    this.active = project;
    this.notify();
  }

  updateSettings({
    settings,
    pushHistory = true,
  }: {
    settings: Partial<ProjectSettings>;
    pushHistory?: boolean;
  }): void {
    if (!this.active) return;
    const command = new UpdateProjectSettingsCommand(settings);
    if (pushHistory) this.editor.command.execute({ command });
    else command.execute();
  }

  getTimelineViewState(): TimelineViewState {
    return this.active?.timelineViewState ?? EDITOR_DEFAULTS.timeline.viewState;
  }

  setTimelineViewState({ viewState }: { viewState: TimelineViewState | null }): void {
    if (!this.active) return;
    this.setActiveProject({ project: { ...this.active, timelineViewState: viewState ?? undefined } });
    this.editor.save.markDirty();
  }
}
