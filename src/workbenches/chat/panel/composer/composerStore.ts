import { create } from 'zustand';
import { openDocument } from '@/canvas/model/openDocument';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';
import type { PendingFile } from './composeMessage';
import { type ChatMention, numberedBeside } from './mentions';

interface ComposerState {
  text: string;
  mentions: readonly ChatMention[];
  files: readonly PendingFile[];
  /** How many files are still being read. */
  reading: number;
  /** Whether the console's references are part of every question. */
  takesReferences: boolean;
  /** Whether a question is being sent: its media are read first. */
  isSending: boolean;
  /** Why a file wasn't taken. */
  problem: string | undefined;
}

const emptyComposer = {
  text: '',
  mentions: [],
  files: [],
  reading: 0,
  takesReferences: true,
  isSending: false,
  problem: undefined,
};

/** The state of the next question. */
export const useComposer = create<ComposerState>(() => emptyComposer);

/** Opens the composer with the unsent question. Mentions of nodes on another canvas are removed. */
export function startComposer(): void {
  const { mentions, text } = useComposer.getState();
  const here = mentions.filter(({ nodeId }) => !nodeId || openDocument.node(nodeId));
  // The text in memory counts first: the stored one is missing if the settings were full.
  useComposer.setState({ mentions: here, text: text || (readSetting(settingsKeys.chatDraft) ?? '') });
  if (here.length < mentions.length) showProblem('引用的节点不在这个项目里，已从消息中移除');
}

export const writeChatDraft = (text: string): unknown => writeSetting(settingsKeys.chatDraft, text);

export function setComposerText(text: string): void {
  useComposer.setState({ text });
  writeChatDraft(text);
}

export function addMention(mention: ChatMention): void {
  const { mentions } = useComposer.getState();
  if (mentions.some(({ id }) => id === mention.id)) return;
  useComposer.setState({ mentions: [...mentions, numberedBeside(mentions, mention)] });
}

export const removeMention = (id: string): void =>
  useComposer.setState(({ mentions }) => ({ mentions: mentions.filter(mention => mention.id !== id) }));

export const removeFile = (id: string): void =>
  useComposer.setState(({ files }) => ({ files: files.filter(file => file.id !== id) }));

let problemTimer: ReturnType<typeof setTimeout> | undefined;

/** Shows a problem for some seconds. `undefined` removes the present one. */
export function showProblem(problem: string | undefined): void {
  clearTimeout(problemTimer);
  useComposer.setState({ problem });
  if (problem) problemTimer = setTimeout(() => useComposer.setState({ problem: undefined }), 3000);
}
