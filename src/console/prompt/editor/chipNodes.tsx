/*
 * Defines the editor nodes that stand for mentions, capsules and time spans between the plain
 * text. Each node wraps one token: createDOM writes the token's type and text on an outer span,
 * where the caret code finds them, and decorate supplies the React chip that is drawn inside.
 * Export and import turn the same token into JSON and back.
 */
import { DecoratorNode, type NodeKey, type SerializedLexicalNode } from 'lexical';
import type { ReactNode } from 'react';
import type { PromptToken } from '../text/tokens';
import { CapsuleChip, MentionChip } from './Chips';
import styles from './chips.module.css';
import { TimeSpanChip } from './TimeSpanChip';

/**
 * Partial, because the exports leave out flags that the importing class sets again.
 */
type SerializedChip = SerializedLexicalNode & Partial<PromptToken>;

/**
 * Lies under the imported fields, so that a field missing from the JSON still has a value.
 */
const noToken: PromptToken = { text: '', isMention: false, matched: false, start: 0, end: 0 };

/**
 * Whatever is neither a time span nor a capsule counts as a mention, noToken included.
 */
function tokenType({ isCapsule, timeSpan }: PromptToken): string {
  if (timeSpan) return 'time-span';
  return isCapsule ? 'capsule' : 'mention';
}

/** A token as one piece of the line. Its text is the token's, so the editor's text is always the prompt. */
export abstract class ChipNode extends DecoratorNode<ReactNode> {
  /** The token as it was at the last rebuild: typing moves the chip, but leaves the token's offsets. */
  readonly token: PromptToken;

  /**
   * Only clone passes a key; a node built from a token or from JSON gets a new one from the
   * editor.
   */
  constructor(token = noToken, key?: NodeKey) {
    super(key);
    this.token = token;
  }

  override createDOM(): HTMLElement {
    const element = document.createElement('span');
    element.className = styles.slot ?? '';
    element.dataset.promptTokenType = tokenType(this.token);
    // The caret code counts a chip by this text and not by what is drawn: a text of 8 characters
    // counts 8, however long its label is. Without it, every offset behind the chip would be
    // wrong.
    element.dataset.promptTokenText = this.token.text;
    return element;
  }

  override updateDOM(): boolean {
    // The element depends on the token alone, and a clone carries the same token, so it never has
    // to be rebuilt.
    return false;
  }

  override getTextContent(): string {
    return this.token.text;
  }

  /** The caret steps over it. */
  override isKeyboardSelectable(): boolean {
    return false;
  }
}

export class PromptMentionNode extends ChipNode {
  static override getType(): string {
    return 'prompt-mention';
  }

  static override clone(node: PromptMentionNode): PromptMentionNode {
    // With the same key the copy is a new version of the same node, not a second chip.
    return new PromptMentionNode(node.token, node.getKey());
  }

  static override importJSON({ type, version, ...fields }: SerializedChip): PromptMentionNode {
    // Sets the flag that exportJSON drops; matched comes from the JSON, so an unmatched mention
    // stays unmatched.
    return new PromptMentionNode({ ...noToken, ...fields, isMention: true });
  }

  override exportJSON(): SerializedChip {
    const { isMention, ...fields } = this.token;
    return { type: this.getType(), version: 1, ...fields };
  }

  override decorate(): ReactNode {
    return <MentionChip token={this.token} nodeKey={this.getKey()} />;
  }
}

export class PromptCapsuleNode extends ChipNode {
  static override getType(): string {
    return 'prompt-capsule';
  }

  static override clone(node: PromptCapsuleNode): PromptCapsuleNode {
    return new PromptCapsuleNode(node.token, node.getKey());
  }

  static override importJSON({ type, version, ...fields }: SerializedChip): PromptCapsuleNode {
    return new PromptCapsuleNode({ ...noToken, ...fields, isCapsule: true, matched: true });
  }

  override exportJSON(): SerializedChip {
    // These three come back as fixed values: isCapsule and matched as true, isMention as false
    // from noToken.
    const { isMention, isCapsule, matched, ...fields } = this.token;
    return { type: this.getType(), version: 1, ...fields };
  }

  override decorate(): ReactNode {
    return <CapsuleChip token={this.token} nodeKey={this.getKey()} />;
  }
}

export class PromptTimeSpanNode extends ChipNode {
  static override getType(): string {
    return 'prompt-time-span';
  }

  static override clone(node: PromptTimeSpanNode): PromptTimeSpanNode {
    return new PromptTimeSpanNode(node.token, node.getKey());
  }

  static override importJSON({ type, version, ...fields }: SerializedChip): PromptTimeSpanNode {
    // Needs no flag, since timeSpan itself is among the fields and tokenType goes by it.
    return new PromptTimeSpanNode({ ...noToken, ...fields });
  }

  override exportJSON(): SerializedChip {
    const { isMention, matched, ...fields } = this.token;
    return { type: this.getType(), version: 1, ...fields };
  }

  override decorate(): ReactNode {
    return <TimeSpanChip token={this.token} nodeKey={this.getKey()} />;
  }
}
