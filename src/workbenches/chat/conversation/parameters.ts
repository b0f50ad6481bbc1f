import type { ChatAssistant } from '@/storage/conversations/records';
import { useChatController } from './chatStore';
import { type ChatParameters, defaultParameters, writeParameters } from './storedSettings';

/** What is set for an assistant isn't stored for the others: their answers would end where his do. */
export function setParameters({ maxTokens, temperature }: ChatParameters): void {
  if (!useChatController.getState().currentAssistant) writeParameters({ maxTokens, temperature });
  useChatController.setState({ currentMaxTokens: maxTokens, currentTemperature: temperature });
}

/** Makes an assistant the current one, with the parameters that it was left with. */
export function applyAssistantSettings(assistant: ChatAssistant | null): void {
  useChatController.setState({ currentAssistant: assistant });
  setParameters(assistant?.settings ?? defaultParameters);
}
