import { stepLabel } from '../../model/labels';
import type { MusicWork } from '../../model/musicWork';

export interface ShownStep {
  label: string;
  status: 'done' | 'cur' | 'todo';
}

/** How far a song has come. Only the step that runs says that it does. */
export function shownSteps({ job, phase }: Pick<MusicWork, 'job' | 'phase'>): ShownStep[] {
  if (!job?.steps.length) return [{ label: phase || '正在生成', status: 'cur' }];
  return job.steps.map(({ name, succeeded }, index) => {
    if (index === job.current) return { label: stepLabel(name), status: 'cur' };
    return {
      label: stepLabel(name).replace(/^正在/, ''),
      status: index < job.current || succeeded ? 'done' : 'todo',
    };
  });
}

/** The pieces of a song's style, one for each tag. */
export const styleTags = (style: string): string[] =>
  style
    .split(/[,，、;；/|]+/)
    .map(piece => piece.trim())
    .filter(Boolean);
