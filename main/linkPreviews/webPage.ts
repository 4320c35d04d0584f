import { Parser } from 'htmlparser2';

export interface WebPage {
  title?: string;
  description?: string;
  /** Address of its picture, or of its icon when it names none. */
  image?: string;
}

/** What a page says about itself in its head. */
export function readWebPage(bytes: Buffer, contentType: string, pageAddress: string): WebPage {
  const page = readHtml(bytes.toString(), pageAddress);
  // Most pages are in UTF-8, also many that say otherwise; this character shows those that are not.
  if (!`${page.title}${page.description}`.includes('\ufffd')) return page;
  return readHtml(decode(bytes, contentType), pageAddress);
}

/** A card shows two lines; the rest would only travel with the message. */
const MAX_TEXT_LENGTH = 2000;
/** An address takes time to read, and a page can name a hundred thousand that lead nowhere. */
const MAX_PICTURES = 10;

function readHtml(html: string, pageAddress: string): WebPage {
  const metas = new Map<string, string>();
  const images: string[] = [];
  const icons: string[] = [];
  let title: string | undefined;
  let isTitleOpen = false;

  const parser = new FlatParser({
    onopentag(tag, attributes) {
      if (tag === 'title') {
        isTitleOpen = title === undefined;
        title ??= '';
      } else if (tag === 'meta') {
        const content = clean(attributes.content);
        for (const name of [attributes.property, attributes.name]) {
          const key = name?.toLowerCase();
          if (key && content && !metas.has(key)) metas.set(key, content);
        }
      } else if (tag === 'link' && attributes.href) {
        const kinds = (attributes.rel ?? '').toLowerCase().split(/\s+/);
        if (kinds.includes('image_src') && images.length < MAX_PICTURES) {
          images.push(attributes.href);
        }
        if (kinds.some((kind) => kind.endsWith('icon')) && icons.length < MAX_PICTURES) {
          icons.push(attributes.href);
        }
      }
    },
    ontext(text) {
      if (isTitleOpen && (title ?? '').length < MAX_TEXT_LENGTH) title += text;
    },
    onclosetag(tag) {
      if (tag === 'title') isTitleOpen = false;
    },
  });
  parser.end(html);

  return {
    title: metas.get('og:title') ?? metas.get('twitter:title') ?? clean(title),
    description:
      metas.get('og:description') ?? metas.get('twitter:description') ?? metas.get('description'),
    image: [metas.get('og:image'), metas.get('twitter:image'), ...images, ...icons]
      .map((address) => webAddress(address, pageAddress))
      .find((address) => address !== undefined),
  };
}

/**
 * Text in a page's own character set: the one its answer names, else the one the page itself names
 * near its beginning.
 */
function decode(bytes: Buffer, contentType: string): string {
  const named =
    contentType.match(/charset\s*=\s*["']?([\w-]+)/i) ??
    bytes.toString('latin1', 0, 4096).match(/<meta[^>]*charset\s*=\s*["']?([\w-]+)/i);
  try {
    return new TextDecoder(named?.[1]).decode(bytes);
  } catch {
    return new TextDecoder().decode(bytes);
  }
}

/**
 * Remembers no open elements, which a hostile page could nest by the hundred thousand to keep the
 * whole application busy.
 */
class FlatParser extends Parser {
  override isVoidElement(name: string): boolean {
    return name !== 'title';
  }
}

function clean(text: string | undefined): string | undefined {
  return text?.slice(0, MAX_TEXT_LENGTH).replaceAll('\u00a0', ' ').trim() || undefined;
}

/** As browsers take it. Longer ones are most often a picture written out. */
const MAX_ADDRESS_LENGTH = 65_536;

function webAddress(address: string | undefined, pageAddress: string): string | undefined {
  if (!address || address.length > MAX_ADDRESS_LENGTH) return undefined;
  if (!URL.canParse(address, pageAddress)) return undefined;
  const { protocol, href } = new URL(address, pageAddress);
  return protocol === 'http:' || protocol === 'https:' ? href : undefined;
}
