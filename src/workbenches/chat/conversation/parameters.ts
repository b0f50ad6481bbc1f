import type { ChatAssistant } from '@/storage/conversations/records';
import { useChatController } from './chatStore';
import { type ChatParameters, defaultParameters, writeParameters } from './storedSettings';

/**
 * Sets the parameters of answers. Those set for an assistant aren't stored as the general ones, which would shorten all
 * other answers too.
 */
export function setParameters({ maxTokens, temperature }: ChatParameters): void {
  if (!useChatController.getState().currentAssistant) writeParameters({ maxTokens, temperature });
  useChatController.setState({ currentMaxTokens: maxTokens, currentTemperature: temperature });
}

/** Selects an assistant with its last parameters. */
export function applyAssistantSettings(assistant: ChatAssistant | null): void {
  useChatController.setState({ currentAssistant: assistant });
  setParameters(assistant?.settings ?? defaultParameters);
}
