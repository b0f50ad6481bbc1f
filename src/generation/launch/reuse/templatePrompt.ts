import { expandCapsules } from '@/canvas/model/mentions/capsules';
import { isRecord } from '@/common/isRecord';
import { isUsableText } from '@/common/texts';
import { sendWindowEvent } from '@/common/windowEvents';

interface TemplatePrompt {
  prompt: string;
  templateId?: string;
}

let waiting: TemplatePrompt | undefined;

/** A template's prompt on its way into the console, which may not be on screen yet. The first reader empties it. */
export const pendingTemplatePrompt = {
  put(template: TemplatePrompt): void {
    waiting = template;
    sendWindowEvent('template-prompt-ready');
  },
  take(): TemplatePrompt | undefined {
    const template = waiting;
    waiting = undefined;
    return template;
  },
};

const isFilled = (value: unknown) => (Array.isArray(value) ? value.some(Boolean) : Boolean(value));

/** The prompt of a recipe chain that holds nothing else: such a template needs no node. The chain is outside input. */
export function getPromptOnlyTemplatePrompt(chain: unknown): string | null {
  if (!isRecord(chain) || chain.version !== 1 || !Array.isArray(chain.nodes) || chain.nodes.length !== 1)
    return null;
  const [node] = chain.nodes;
  const assets = isRecord(chain.assets) ? Object.values(chain.assets) : chain.assets;
  if (!isRecord(node) || node.id !== chain.rootNodeId || isFilled(assets)) return null;
  const data = isRecord(node.data) ? node.data : {};
  const { image, images, video, audio } = isRecord(data.output) ? data.output : {};
  if ([image, images, video, audio].some(isFilled)) return null;
  const prompt = [data.prompt, data.originalPrompt].find(isUsableText);
  return prompt ? expandCapsules(prompt.trim()) : null;
}
