import { breadcrumbsNode, webPageNode } from './structured-data.ts';

/** What the pages of the product have in common. */

export const PRODUCT_IMAGE = '/og/og-mirl.png';
export const PRODUCT_CRUMB = { name: 'DUDAriva', path: '/mirl' };

/** How a page below the product's overview describes itself. */
export const surfacePageMeta = (
  path: string,
  name: string,
  { title, description }: { title: string; description: string },
) => ({
  ...{ path, title, description, image: PRODUCT_IMAGE },
  jsonLd: [webPageNode(path, title, description), breadcrumbsNode(PRODUCT_CRUMB, { name, path })],
});
