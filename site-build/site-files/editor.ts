import { stringify } from 'yaml';
import { BUILD_SETTINGS } from '../../src/site/build-settings.ts';
import { FILE_SETTINGS, publicUrl } from './settings.ts';

const LOCAL = {
  repository: 'dudariva/site',
  signInUrl: 'https://write.dudariva.example',
};

/**
 * How the editor of the notes is set up; null on a site that names no repository for them. Everybody
 * can read this file: the secret that signs editors in stays with the sign-in service.
 */
export function editorConfig(): string | null {
  const isLocal = BUILD_SETTINGS.siteKind === 'local';
  const repository = FILE_SETTINGS.notesRepository || (isLocal && LOCAL.repository);
  const signInUrl = FILE_SETTINGS.notesSignInUrl || (isLocal && LOCAL.signInUrl);
  if (!repository || !signInUrl) return null;
  return stringify(
    {
      backend: {
        name: 'github',
        repo: repository,
        // Production is promoted from here, never written to.
        branch: 'staging',
        base_url: new URL(signInUrl).origin,
        auth_endpoint: 'auth',
        auth_scope: 'repo',
        squash_merges: true,
        commit_messages: {
          create: 'Blog: draft "{{slug}}"',
          update: 'Blog: revise "{{slug}}"',
          delete: 'Blog: withdraw "{{slug}}"',
          uploadMedia: 'Blog: add share card {{path}}',
          deleteMedia: 'Blog: remove share card {{path}}',
        },
      },
      // Every change is a pull request, and publishing is merging it.
      publish_mode: 'editorial_workflow',
      site_url: publicUrl(''),
      display_url: publicUrl('/blog'),
      logo_url: publicUrl('/zavo-mark.svg'),
      // The form in which the build reads a note's fields.
      output: { yaml: { quote: 'double' } },
      media_folder: 'public-mirl/og',
      public_folder: '/og',
      collections: [
        {
          name: 'blog',
          label: 'Blog',
          label_singular: 'Post',
          folder: 'content/blog',
          create: true,
          extension: 'md',
          format: 'yaml-frontmatter',
          slug: '{{fields.slug}}',
          summary: '{{title}} — {{date}}',
          sortable_fields: ['date', 'title'],
          preview_path: 'blog/{{slug}}',
          fields: FIELDS,
        },
      ],
    },
    { lineWidth: 0 },
  );
}

const FIELDS = [
  {
    name: 'title',
    label: 'Title',
    widget: 'string',
    required: true,
    hint: "The headline, the browser tab and the share card's title. A colon is fine.",
  },
  {
    name: 'description',
    label: 'Description',
    widget: 'text',
    required: true,
    pattern: ['^.{20,200}$', 'Between 20 and 200 characters — Google truncates around 160.'],
    hint: 'What a search engine prints under the link, and the summary in the feed. One or two sentences without a line break; aim for less than 160 characters.',
  },
  {
    name: 'date',
    label: 'Date',
    widget: 'datetime',
    required: true,
    date_format: 'YYYY-MM-DD',
    time_format: false,
    // A local midnight west of Greenwich would be saved as the day before.
    picker_utc: true,
    hint: 'Publication date. Orders the index and becomes datePublished.',
  },
  {
    name: 'slug',
    label: 'URL slug',
    widget: 'string',
    required: true,
    pattern: ['^[a-z0-9]+(?:-[a-z0-9]+)*$', 'Lowercase letters, digits and single hyphens only.'],
    hint: 'The post’s address below /blog/, and the name of its file. Changing it after publication breaks every link to the post.',
  },
  {
    name: 'image',
    label: 'Share card',
    widget: 'image',
    required: false,
    media_folder: '../../public-mirl/og',
    public_folder: '/og',
    hint: 'Shown when the link is shared. A PNG of 1200 × 630, or the build fails. Left empty, the site’s own card is used, which is always right.',
  },
  {
    name: 'body',
    label: 'Post',
    widget: 'markdown',
    required: true,
    hint: 'Headings of the second level, lists, links, code within a line, tables and quotes. Links within the site are paths, such as /trust. The page adds the safety statement itself. The build refuses a post that says ZAVO checks the water along a route, calls water without charted hazards clear or safe, claims charts beyond US waters, names the developer platform that needs credentials, or prints a count that moves.',
  },
];
