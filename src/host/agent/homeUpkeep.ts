import { stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { LegacyAssistant } from '@/common/bridge/qelApi';
import { errorMessage } from '@/common/errors';
import { isRecord } from '@/common/isRecord';
import { isUsableText } from '@/common/texts';
import { renamePatiently, writeWholeFile } from '../storage/replaceFile';
import { type ExpertRecord, expertId } from './supply/experts';

/** The assistants of the chat as experts. Those without a name or a prompt are left out. */
function expertsOf(assistants: unknown): ExpertRecord[] {
  const known = new Set<string>();
  let count = 0;
  return (Array.isArray(assistants) ? assistants : []).flatMap((assistant: unknown): ExpertRecord[] => {
    if (!isRecord(assistant) || !isUsableText(assistant.name) || !isUsableText(assistant.systemPrompt))
      return [];
    count += 1;
    const { id: ownId, name, description, systemPrompt } = assistant as unknown as LegacyAssistant;
    const id = typeof ownId === 'string' && expertId.test(ownId) ? ownId : `legacy-${count}`;
    if (known.has(id)) return [];
    known.add(id);
    return [
      {
        id,
        version: 0,
        name: name.trim(),
        icon: 'bot',
        description: isUsableText(description) ? description.trim() : name.trim(),
        persona: systemPrompt,
        mode: 'one-shot',
        backend: 'spawn',
        enabled: true,
      },
    ];
  });
}

export async function migrateExperts(
  homeDir: string,
  assistants: unknown,
): Promise<{ migrated: number; skipped?: string }> {
  const experts = expertsOf(assistants);
  if (experts.length === 0) return { migrated: 0, skipped: '没有可迁移的助手' };
  const file = join(homeDir, 'tavrel', 'experts', 'local.json');
  // The experts were migrated before, and may have been edited since.
  if (await stat(file).catch(() => undefined)) return { migrated: 0, skipped: '已有本地专家' };
  try {
    await writeWholeFile(file, JSON.stringify(experts, null, 2));
    return { migrated: experts.length };
  } catch (error) {
    return { migrated: 0, skipped: errorMessage(error) };
  }
}

/** Moves the home aside. Answers the name under which everything is still there; null when there was none. */
export async function setHomeAside(homeDir: string, now = new Date()): Promise<string | null> {
  if (!(await stat(homeDir).catch(() => undefined))) return null;
  const stamp = now.toISOString().slice(0, 19).replace(/\D/g, '');
  const backup = `${homeDir}-backup-${stamp}`;
  await renamePatiently(homeDir, backup);
  return basename(backup);
}
