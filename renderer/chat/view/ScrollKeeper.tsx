import { Component, type ComponentProps, type RefObject } from 'react';
import { chatScrollDecision } from '../previews';

interface ScrollKeeperProps extends ComponentProps<'div'> {
  ref?: never;
  list: RefObject<HTMLDivElement | null>;
  /** Of the messages, oldest first. */
  ids: readonly string[];
  /** Of those that come without showing the end. */
  quietIds: readonly string[];
  /** The end shows whenever this changes. */
  filesBegun: number;
}

interface Place {
  height: number;
  offset: number;
}

/**
 * The part of a chat that scrolls. Older messages come in without moving what is being read; new
 * ones show the end of the list, and whoever reads there stays there, whatever grows or shrinks. The
 * person's own files take their time, one after the other: only their beginning shows the end.
 */
export class ScrollKeeper extends Component<ScrollKeeperProps> {
  private isAtEnd = true;
  private offset = 0;
  private readonly sizes = new ResizeObserver(() => {
    if (this.isAtEnd) this.showEnd();
  });

  override componentDidMount(): void {
    const { list, ids } = this.props;
    for (const element of [list.current, list.current?.firstElementChild]) {
      if (element) this.sizes.observe(element);
    }
    if (ids.length > 0) this.showEnd();
  }

  /** The pictures of the older messages may have come since the last drawing: only now counts. */
  override getSnapshotBeforeUpdate(before: ScrollKeeperProps): Place | null {
    const list = this.props.list.current;
    if (before.ids === this.props.ids || !list) return null;
    return { height: list.scrollHeight, offset: list.scrollTop };
  }

  override componentDidUpdate(
    before: ScrollKeeperProps,
    _state: object,
    place: Place | null,
  ): void {
    const { ids, quietIds, filesBegun } = this.props;
    const list = this.props.list.current;
    if (filesBegun !== before.filesBegun) this.showEnd();
    if (!place || !list) return;
    const decision = chatScrollDecision(ids, before.ids[0], new Set([...before.ids, ...quietIds]));
    if (decision === 'al-fondo') this.showEnd();
    if (decision === 'prepend') list.scrollTop = place.offset + list.scrollHeight - place.height;
  }

  override componentWillUnmount(): void {
    this.sizes.disconnect();
  }

  private showEnd(): void {
    const list = this.props.list.current;
    if (!list) return;
    list.scrollTop = list.scrollHeight;
    this.offset = list.scrollTop;
    this.isAtEnd = true;
  }

  /** The list may have grown since it was moved to its end: only a way up leads away from there. */
  private follow({ scrollHeight, scrollTop, clientHeight }: HTMLElement): void {
    if (scrollHeight - scrollTop - clientHeight < 2) this.isAtEnd = true;
    else if (scrollTop < this.offset) this.isAtEnd = false;
    this.offset = scrollTop;
  }

  override render() {
    const { list, ids, quietIds, filesBegun, onScroll, children, ...rest } = this.props;
    return (
      <div
        {...rest}
        ref={list}
        onScroll={(event) => {
          this.follow(event.currentTarget);
          onScroll?.(event);
        }}
      >
        <div className="chat-view-column">{children}</div>
      </div>
    );
  }
}
