import { isEmoji } from '@lumet/shared/icons/icon-values'

/** The own icon of a skill, a source or a tool inside of a line: an emoji or the address of a picture. */
export function InlineIcon({ icon }: { icon: string }) {
  if (isEmoji(icon))
    return <span className="w-3.5 shrink-0 text-center text-[0.85em] leading-none">{icon}</span>
  return <img src={icon} alt="" className="size-3.5 shrink-0 rounded-xs" />
}
