/*
 * Registers the toast demo, which takes no controls or variants and so runs entirely inside its
 * own component.
 */
import { ToastPlayground } from '../../demos/ToastPlayground'
import { entry } from '../entry'

export const toastsComponents = [
  entry({
    id: 'toast-notifications',
    name: 'Toast Notifications',
    category: 'Toast Messages',
    description: 'Toast notifications with different types, actions, and stacking behavior',
    component: ToastPlayground,
  }),
]
