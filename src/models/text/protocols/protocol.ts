import type { GatewayReply } from '../../transport/gateway';
import type { ChatContent } from '../content/chatContent';

/** How one family of gateways takes a question and gives its answer, whole or in pieces. */
export interface TextProtocol {
  address(base: string, call: { model: string; apiKey: string; stream: boolean }): string;
  headers(apiKey: string): Record<string, string>;
  /** The text of a whole answer; empty when it has none. */
  readText(reply: GatewayReply): string;
  /** The text that one event of a stream adds; mostly none. */
  readDelta(event: GatewayReply): string;
}

export interface ProtocolMessage {
  role: 'system' | 'user' | 'assistant';
  content: ChatContent;
}

/** The request from which every protocol builds its body. */
export interface TextBodyRequest {
  model: string;
  messages: readonly ProtocolMessage[];
  /** The system prompt. */
  system?: string;
  stream: boolean;
  /** Ask the model for its reasoning. */
  thinking?: boolean;
  maxTokens?: number;
}

/** For an answer of any length. Some upstreams refuse a larger number. */
export const mostTokens = 16_000;

const thinkingRoom = 8000;

/**
 * Most models think before they answer, asked or not, and their thoughts count within the answer's limit. A higher limit
 * costs nothing by itself.
 */
export const withThinkingRoom = (tokens: number) =>
  Math.max(tokens, Math.min(mostTokens, tokens + thinkingRoom));

export const bearer = (apiKey: string) => ({ Authorization: `Bearer ${apiKey}` });

/** Reasoning travels inside the answer, between these marks. */
export const asThought = (text: string) => (text ? `<think>${text}</think>` : '');
