import type { ComponentProps } from 'react';
import { useNavigate } from 'react-router';
import { classNames } from '../core/ui';
import './PageLink.css';

interface PageLinkProps extends ComponentProps<'button'> {
  to: string;
}

/**
 * Leads to another screen. The engine would show the address of a real link in a corner, drag it into
 * text fields, and open it in a browser, which has none of the screens.
 */
export function PageLink({ to, className, ...rest }: PageLinkProps) {
  const navigate = useNavigate();
  return (
    // biome-ignore lint/a11y/useSemanticElements: above.
    <button
      type="button"
      role="link"
      className={classNames('page-link', className)}
      onClick={() => navigate(to)}
      {...rest}
    />
  );
}
