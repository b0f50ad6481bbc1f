import type { OrderKind } from '@/orders/records';
import type { KouboRoute } from '../../records';
import { facesOrder } from './lipSync';
import { type PresenterServices, presenterServices, routeOfTask } from './services';

/** A film in which the presenter speaks. Its task says by its scope how it is made. */
export const filmOrder = ({
  awaitFilm,
  keep,
}: Pick<PresenterServices, 'awaitFilm' | 'keep'>): OrderKind<
  string,
  { link: string; kind: KouboRoute },
  { videoUrl: string; kind: KouboRoute }
> => ({
  name: 'koubo.film',
  async collect(taskId, access) {
    const kind = routeOfTask(taskId);
    return { link: await awaitFilm(taskId, access), kind };
  },
  keep: async ({ link, kind }) => ({ videoUrl: await keep(link, 'video'), kind }),
});

export const presenterFilm = filmOrder(presenterServices);
export const presenterFaces = facesOrder(presenterServices);
