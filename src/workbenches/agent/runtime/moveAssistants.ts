import { readSetting, settingsKeys, writeSetting } from '@/common/settings';
import { storedAssistants } from '@/workbenches/chat/conversation/storedSettings';
import { agentHost } from './useAgentRuntime';

/** Gives the user's own assistants of the chat to the agent as experts, once. */
export async function moveAssistants(): Promise<void> {
  const assistants = storedAssistants.read();
  if (assistants.length === 0 || readSetting(settingsKeys.assistantsMigrated)) return;
  const answer = await agentHost()?.migrateExperts?.(assistants);
  if (answer && answer.migrated > 0) writeSetting(settingsKeys.assistantsMigrated, '1');
}
