import { goBack } from '../../ui';
import { PageHead, type PageHeadProps } from '../radio/page-head';

interface NetsHeaderProps extends Pick<PageHeadProps, 'title' | 'subtitle' | 'wide' | 'children'> {
  /** It stands over the list beside a page. */
  readonly pane?: boolean;
}

/** The head of every page about nets and groups. */
export function NetsHeader({ pane = false, ...head }: NetsHeaderProps) {
  return <PageHead {...head} onBack={pane ? undefined : goBack} />;
}
