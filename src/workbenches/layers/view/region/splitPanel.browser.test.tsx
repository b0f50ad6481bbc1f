import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { drafts } from '@/kit/drafts';
import { FeatureConfigProvider } from '@/platform/features/FeatureConfigProvider';
import { splitDraft } from '../../requests';
import { LayerSplitPanel } from './LayerSplitPanel';

test('a description that was left is gone on with', async () => {
  drafts.write(`${splitDraft('photo')}/words`, '人物，');
  const panel = <LayerSplitPanel nodeId="photo" imageUrl="a.png" thumbnail={undefined} />;
  await render(panel, { wrapper: FeatureConfigProvider });
  await userEvent.keyboard('sea');
  await expect.element(page.getByLabelText('拆分描述')).toHaveValue('人物，sea');
});
