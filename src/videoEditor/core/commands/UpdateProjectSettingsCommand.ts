import type { ProjectSettings } from '../../model/project';
import { refitCaptions } from '../../panels/captions/refitCaptions';
import { Command } from './Command';

interface SettingsState {
  settings: Partial<ProjectSettings>;
  updatedAt: Date;
}

/** Undo takes back its own fields only: imports and the first clip set the rate and the size outside the history. */
export class UpdateProjectSettingsCommand extends Command {
  private previous?: SettingsState;

  constructor(private readonly updates: Partial<ProjectSettings>) {
    super();
  }

  execute(): void {
    const project = this.editor.project.getActiveOrNull();
    if (!project) return;
    const fields = Object.keys(this.updates) as (keyof ProjectSettings)[];
    const settings = Object.fromEntries(fields.map(field => [field, project.settings[field]]));
    this.previous = { settings, updatedAt: project.metadata.updatedAt };
    this.write({ settings: this.updates, updatedAt: new Date() });
  }

  undo(): void {
    if (this.previous) this.write(this.previous);
  }

  private write({ settings, updatedAt }: SettingsState): void {
    const project = this.editor.project.getActiveOrNull();
    if (!project) return;
    const { canvasSize } = project.settings;
    this.editor.project.setActiveProject({
      project: {
        ...project,
        settings: { ...project.settings, ...settings },
        metadata: { ...project.metadata, updatedAt },
      },
    });
    const newSize = settings.canvasSize;
    if (newSize)
      this.editor.timeline.changeTracks(({ tracks }) => refitCaptions(tracks, canvasSize, newSize));
    this.editor.save.markDirty();
  }
}
