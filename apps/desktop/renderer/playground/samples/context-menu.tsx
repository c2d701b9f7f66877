/*
 * Opens a styled context menu on a right-click, with a plain item, a submenu, a separator and a
 * destructive item. Each item appends its name to a list in state, and the trigger area prints
 * that list, so it shows which items fired and in what order, whether by click or by a shortcut
 * the menu handles.
 */
import {
  ContextMenu,
  ContextMenuTrigger,
  StyledContextMenuContent,
  StyledContextMenuItem,
  StyledContextMenuSeparator,
  StyledContextMenuSub,
  StyledContextMenuSubContent,
  StyledContextMenuSubTrigger,
} from '@lumet/ui/controls/StyledContextMenu'
import { Archive, Pencil, Tag, Trash2 } from 'lucide-react'
import { useState } from 'react'

export default function ContextMenuSample() {
  const [log, setLog] = useState<string[]>([])
  // Called during render, it returns the handler that does the logging. After Rename and then
  // Delete the trigger ends in "rename, delete"; a repeated choice is listed again.
  const say = (text: string) => () => setLog((old) => [...old, text])
  return (
    <main className="p-8">
      <ContextMenu>
        <ContextMenuTrigger className="grid h-64 place-items-center rounded-lg text-sm shadow-thin">
          Right-click here. {log.join(', ')}
        </ContextMenuTrigger>
        <StyledContextMenuContent>
          <StyledContextMenuItem onClick={say('rename')} shortcut="F2">
            <Pencil /> Rename
          </StyledContextMenuItem>
          <StyledContextMenuSub>
            <StyledContextMenuSubTrigger>
              <Tag /> Labels
            </StyledContextMenuSubTrigger>
            <StyledContextMenuSubContent>
              <StyledContextMenuItem onClick={say('archive')} shortcut="a">
                <Archive /> Archive
              </StyledContextMenuItem>
            </StyledContextMenuSubContent>
          </StyledContextMenuSub>
          <StyledContextMenuSeparator />
          <StyledContextMenuItem variant="destructive" onClick={say('delete')} shortcut="d">
            <Trash2 /> Delete
          </StyledContextMenuItem>
        </StyledContextMenuContent>
      </ContextMenu>
    </main>
  )
}
