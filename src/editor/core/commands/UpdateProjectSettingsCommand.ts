import type { ProjectSettings } from '../../model/project';
import { Command } from './Command';

interface SettingsState {
  settings: ProjectSettings;
  updatedAt: Date;
}

export class UpdateProjectSettingsCommand extends Command {
  private previous?: SettingsState;

  constructor(private readonly updates: Partial<ProjectSettings>) {
    super();
  }

  execute(): void {
    const project = this.editor.project.getActiveOrNull();
    if (!project) return;
    this.previous = { settings: project.settings, updatedAt: project.metadata.updatedAt };
    this.write({ settings: { ...project.settings, ...this.updates }, updatedAt: new Date() });
  }

  undo(): void {
    if (this.previous) this.write(this.previous);
  }

  private write({ settings, updatedAt }: SettingsState): void {
    const project = this.editor.project.getActiveOrNull();
    if (!project) return;
    this.editor.project.setActiveProject({
      project: { ...project, settings, metadata: { ...project.metadata, updatedAt } },
    });
    this.editor.save.markDirty();
  }
}
