// What the stand-in's page can ask of its server: a question for a model, or a command for the studio's canvas.
import { randomUUID } from 'node:crypto';

/** @typedef {{ id: string, config?: any }} Row */

/** The model for new conversations, with where and how it is asked. @param {Row[]} rows */
function usualModel(rows) {
  const configOf = (/** @type {string} */ id) => rows.find(row => row.id === id)?.config ?? {};
  const { providers = {} } = configOf('llm-pi-ai');
  const chosen = configOf('agent-default-model');
  // The only protocol that the stand-in speaks.
  const [route, provider] =
    Object.entries(providers).find(
      ([name, { api }]) => api === 'openai-completions' && name === chosen.provider,
    ) ??
    Object.entries(providers).find(([, { api }]) => api === 'openai-completions') ??
    [];
  if (!provider) throw new Error('没有可用的对话模型');
  const id = route === chosen.provider ? chosen.model : provider.models[0].id;
  return { id, address: `${provider.baseURL}/chat/completions`, key: process.env[provider.apiKeyEnv] };
}

/** @param {Row[]} rows @param {{ role: string, content: string }[]} messages */
async function askModel(rows, messages) {
  const { id, address, key } = usualModel(rows);
  const answer = await fetch(address, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${key}` },
    body: JSON.stringify({ model: id, messages }),
  });
  const text = await answer.text();
  if (!answer.ok) throw new Error(`模型没有回答（${answer.status}）：${text.slice(0, 300)}`);
  return JSON.parse(text).choices[0].message.content;
}

/** @type {Map<string, (reply: object) => void>} */
const waiting = new Map();
process.on('message', (/** @type {any} */ reply) => {
  waiting.get(reply?.id)?.(reply);
  waiting.delete(reply?.id);
});

/** "/snapshot {}" sends the command "snapshot" with those arguments. @param {string} text */
function commandCanvas(text) {
  const [, name, args] = /^\/(\w+)\s*(.*)$/s.exec(text) ?? [];
  const id = randomUUID();
  const reply = new Promise(resolve => waiting.set(id, resolve));
  process.send?.({ type: 'canvas.command', v: 1, id, name, args: args ? JSON.parse(args) : {} });
  return reply;
}

/** Answers a conversation whose last message is the user's. @param {Row[]} rows @param {string} body */
export async function answerChat(rows, body) {
  try {
    const { messages } = JSON.parse(body);
    const { content } = messages.at(-1);
    if (content.startsWith('/')) return { reply: await commandCanvas(content) };
    return { text: await askModel(rows, messages) };
  } catch (error) {
    return { error: error instanceof Error ? error.message : String(error) };
  }
}
