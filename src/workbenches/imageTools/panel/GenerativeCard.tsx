import type { ReactNode } from 'react';
import { ChannelPicker } from '@/generation/panels/ChannelPicker';
import { PriceTag } from '@/generation/prices/view/PriceTag';
import { Button } from '@/kit/controls/Button';
import { resolveModelRoute } from '@/models/definitions/modelRoutes';
import { useImageToolQuote } from '../../pictureRuns/useImageToolQuote';
import styles from './panel.module.css';
import { ToolCard } from './ToolCard';
import type { Channel } from './useChannel';

interface GenerativeCardProps {
  title: string;
  channel: Channel;
  /** A small copy of the picture, when it is ready. */
  preview: string | undefined;
  /** The number of pictures that a run sends. */
  imageCount: number;
  canRun: boolean;
  onRun(): void;
  children: ReactNode;
}

/** The frame of a tool whose result comes from an image model. */
export function GenerativeCard({
  title,
  channel,
  preview,
  imageCount,
  canRun,
  onRun,
  children,
}: GenerativeCardProps) {
  const { modelId } = channel;
  const price = useImageToolQuote({ image: preview, isPending: !preview, modelId, imageCount });
  return (
    <ToolCard
      title={title}
      hint="生成结果落为新节点，与本节点连线"
      head={
        <ChannelPicker
          groups={channel.groups}
          value={modelId}
          onChange={channel.choose}
          className={styles.channel}
        />
      }
      actions={
        <>
          {modelId && (
            <PriceTag
              {...price}
              label="预估价格"
              modelId={modelId}
              altModelId={resolveModelRoute(modelId).apiModelId}
              taskType="IMG2IMG"
              resolution="1K"
            />
          )}
          <Button size="sm" disabled={!canRun || !modelId} onClick={onRun}>
            生成
          </Button>
        </>
      }
    >
      {children}
    </ToolCard>
  );
}
