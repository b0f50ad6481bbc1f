import { PanelBottom, RefreshCw } from 'lucide-react';
import { useMemo, useState } from 'react';
import type { NodeView } from '@/canvas/nodes/registry/records';
import { BarSeparator, FloatingBar, NodeToolbarButton } from '@/canvas/nodes/toolbar/barPieces';
import { fillConsole } from '@/canvas/view/results/nodeRequests';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { patchNode } from '@/projects/nodePatches';
import { readReverseResult } from '../../model/checkpoint';
import type { PromptVariant } from '../../records';
import { shownPrompt } from '../../writing/citations';
import { RegeneratePromptPopover } from './RegeneratePromptPopover';

const versions: { variant: PromptVariant; label: string; name: string }[] = [
  { variant: 'referenced', label: '带参考图', name: '带参考图版' },
  { variant: 'pure', label: '纯反推', name: '纯反推版' },
];

/** The actions for a finished result: show its other version, write new prompts, or make a film from it. */
export function PromptReverseResultActions({ node: { id, data } }: { node: NodeView }) {
  const result = useMemo(() => readReverseResult(data.promptReverse), [data.promptReverse]);
  const [anchor, setAnchor] = useState<HTMLButtonElement | null>(null);
  const [isChoosing, setChoosing] = useState(false);
  if (!result) return null;
  const prompts = result.mediaKind === 'video' ? result.prompts : undefined;
  const shown: PromptVariant = data.promptReverseVariant === 'pure' ? 'pure' : 'referenced';
  const variantText = (variant: PromptVariant) => shownPrompt(prompts?.[variant]?.displayText ?? '');

  async function show({ variant, name }: (typeof versions)[number]) {
    if (variant === shown) return;
    const text = variantText(variant);
    if (!text) return void toast.error(`这个结果没有${name}`);
    const isEdited = (data.prompt ?? '').trim() !== variantText(shown).trim();
    const question = {
      title: '替换正文',
      message: '切换版本会用生成的内容替换当前正文，你对正文的修改会丢失。',
      confirmLabel: '替换',
    };
    if (isEdited && !(await confirmDialog(question))) return;
    patchNode(id, { data: { prompt: text, promptReverseVariant: variant } });
  }

  return (
    <FloatingBar label="反推结果">
      {prompts &&
        versions.map(version => (
          <NodeToolbarButton
            key={version.variant}
            name={version.name}
            label={version.label}
            active={version.variant === shown}
            onClick={() => void show(version)}
          />
        ))}
      {prompts && <BarSeparator />}
      <NodeToolbarButton
        ref={setAnchor}
        icon={RefreshCw}
        name="重新生成提示词"
        label="重新生成"
        menuOpen={isChoosing}
        onClick={() => setChoosing(!isChoosing)}
      />
      {isChoosing && (
        <RegeneratePromptPopover
          nodeId={id}
          anchor={anchor}
          result={result}
          onClose={() => setChoosing(false)}
        />
      )}
      {prompts && <BarSeparator />}
      {prompts && (
        <NodeToolbarButton
          icon={PanelBottom}
          name="填入中控台"
          label="填入中控台"
          onClick={() => fillConsole(id)}
        />
      )}
    </FloatingBar>
  );
}
