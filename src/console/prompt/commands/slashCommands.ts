import type { PromptOption } from '@/generation/prompt/records';
import type { PickerCommand } from './commands';

export interface SlashCommand extends PickerCommand {
  /** The words that a run adds for the command. */
  prompt: string;
}

/** The options of the function panel as commands. One without a prompt would do nothing. */
export function toSlashCommands(
  options: readonly PromptOption[],
  prompts: Readonly<Record<string, string>>,
): SlashCommand[] {
  return options.flatMap(({ id, name, description }) => {
    const prompt = prompts[id];
    return prompt ? { id, name, description: description || prompt, prompt } : [];
  });
}
